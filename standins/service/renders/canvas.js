// Runs in the page in which templates are drawn. The service calls these functions.

/** Returns the address of the first frame if the picture is animated. */
async function loadPicture({ id, data }) {
  const picture = new Image()
  // The address names no media type, because the browser recognises the format of a picture from
  // its bytes.
  picture.src = `data:;base64,${data}`
  await picture.decode()
  const canvas = document.createElement('canvas')
  canvas.width = picture.naturalWidth
  canvas.height = picture.naturalHeight
  canvas.getContext('2d').drawImage(picture, 0, 0)
  const still = await new Promise((done) => canvas.toBlob(done))
  // The address keeps the picture in memory until it is revoked, which loadAssets does on its next
  // call.
  return [id, URL.createObjectURL(still)]
}

// The block keeps the state below out of the global scope; the service reaches it only through the
// functions assigned to globalThis at the end.
{
  const policy = document.createElement('meta')
  policy.httpEquiv = 'Content-Security-Policy'
  // Pictures arrive as data: and are shown as blob:, so both must stay allowed. Anything not
  // listed, such as scripts or requests, is blocked.
  policy.content = "default-src 'none'; style-src 'unsafe-inline'; img-src data: blob:; font-src data:"
  document.head.append(policy)
  document.body.style.cssText = 'margin:0;overflow:hidden;background:transparent'

  const stage = document.createElement('div')
  document.body.append(stage)
  const nodes = new Map()
  const loadedFonts = new Set()
  let pictures = []
  let frames = []
  let markups = {}

  async function loadFont({ family, weight, data }) {
    const name = `${family} ${weight}`
    if (loadedFonts.has(name)) return
    // Noted before loading, so a font that fails isn't tried again.
    loadedFonts.add(name)
    const face = new FontFace(family, `url(data:font/ttf;base64,${data})`, { weight })
    await face.load().then(
      () => document.fonts.add(face),
      () => console.warn(`${name} cannot be read`), // the default font is used instead
    )
  }

  // Markup is parsed once for each key; later frames reuse the element and change only its style.
  function nodeFor(key) {
    const known = nodes.get(key)
    if (known) return known
    const element = document.createElement('div')
    element.innerHTML = markups[key]
    nodes.set(key, element)
    return element
  }

  async function show(frame) {
    const elements = frame.map(({ key, style }) => {
      const element = nodeFor(key)
      element.style.cssText = style
      return element
    })
    // Elements already on the stage in this order stay attached, and only their new styles take
    // effect.
    const isSame =
      elements.length === stage.childElementCount && elements.every((each, index) => stage.children[index] === each)
    if (!isSame) stage.replaceChildren(...elements)
    await Promise.all([...document.images].map((picture) => picture.decode())) // before that, pictures have no height
  }

  /**
   * The part of the frame in which anything is ever drawn, including shadows and letters that reach beyond their box.
   */
  async function drawnPart(width, height, shadow) {
    // Starts inside out, so that the first box replaces all four edges.
    const part = { left: width, top: height, right: 0, bottom: 0 }
    for (const frame of frames) {
      await show(frame)
      for (const element of stage.querySelectorAll('*')) {
        // With a shadow of 10 and letters of 40px, a box grows by 10 + 20 = 30 pixels on each
        // side.
        const reach = shadow + Number.parseFloat(getComputedStyle(element).fontSize) / 2
        const box = element.getBoundingClientRect()
        part.left = Math.min(part.left, box.left - reach)
        part.top = Math.min(part.top, box.top - reach)
        part.right = Math.max(part.right, box.right + reach)
        part.bottom = Math.max(part.bottom, box.bottom + reach)
      }
    }
    // Rounds outwards to whole pixels and stays within the frame: from 12.6 to 100.2 becomes x 12
    // and width 101 − 12 = 89.
    const x = Math.max(0, Math.floor(part.left))
    const y = Math.max(0, Math.floor(part.top))
    return {
      x,
      y,
      width: Math.min(width, Math.ceil(part.right)) - x,
      height: Math.min(height, Math.ceil(part.bottom)) - y,
    }
  }

  void Object.assign(globalThis, {
    async loadAssets(fonts, files) {
      // Addresses from the previous call stop working here, so markup must use those returned by
      // the latest one.
      for (const address of pictures) URL.revokeObjectURL(address)
      await Promise.all(fonts.map(loadFont))
      const loaded = await Promise.all(files.map(loadPicture))
      pictures = loaded.map(([, address]) => address)
      return Object.fromEntries(loaded)
    },
    async takeFrames(givenFrames, givenMarkups, width, height, shadow) {
      frames = givenFrames
      markups = givenMarkups
      // The same key may stand for other markup in the next video, so old elements must go before
      // drawnPart shows the frames.
      nodes.clear()
      stage.style.cssText = `position:absolute;left:0;top:0;width:${width}px;height:${height}px`
      return drawnPart(width, height, shadow)
    },
    showFrame: (index) => show(frames[index]),
  })
}
