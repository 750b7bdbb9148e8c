/**
 * The part of the script that runs inside After Effects. That program only knows the JavaScript of 1999: no JSON, no
 * `let`, no array methods. `File` takes a URL, so "%" must be escaped.
 */
export const afterEffectsScriptBody = String.raw`
  var here = new File($.fileName).parent;
  var missing = [];
  var unreadable = [];

  function fileAt(path) {
    return new File(encodeURI(path.replace(/\\/g, '/')));
  }

  function mediaOf(clip) {
    var beside = fileAt(here.fsName + '/' + clip.file);
    if (beside.exists) return beside;
    var exported = fileAt(clip.path);
    return exported.exists ? exported : null;
  }

  function importClip(clip, folder, comp) {
    var media = mediaOf(clip);
    if (!media) {
      missing.unshift(clip.file);
      return;
    }
    var footage;
    try {
      footage = app.project.importFile(new ImportOptions(media));
    } catch (error) {
      unreadable.unshift(clip.file);
      return;
    }
    footage.parentFolder = folder;
    var layer = comp.layers.add(footage);
    layer.startTime = clip.start;
    layer.outPoint = clip.start + clip.duration;
  }

  function addMarker(comp, moment) {
    var marker = new MarkerValue(moment.name);
    try {
      marker.label = moment.label;
    } catch (error) {
      // Older versions have no colours for markers.
    }
    comp.markerProperty.setValueAtTime(moment.time, marker);
  }

  var comp;
  app.beginUndoGroup('Import ' + session.name);
  try {
    var folder = app.project.items.addFolder(session.name);
    comp = app.project.items.addComp(
      session.name, session.width, session.height, 1, session.duration, session.fps
    );
    comp.parentFolder = folder;
    // Each new layer lies on top of the others.
    for (var i = session.clips.length - 1; i >= 0; i--) importClip(session.clips[i], folder, comp);
    for (var j = 0; j < session.markers.length; j++) addMarker(comp, session.markers[j]);
  } finally {
    app.endUndoGroup();
  }
  comp.openInViewer();

  var problems = [];
  if (missing.length) {
    problems.push('Not found beside this script or where Kestova exported it:\n' + missing.join('\n'));
  }
  if (unreadable.length) problems.push('After Effects could not import:\n' + unreadable.join('\n'));
  if (session.truncated) {
    problems.push('After Effects comps stop at 3 hours, so everything after that was left off.');
  }
  if (problems.length) alert(problems.join('\n\n'));
`
