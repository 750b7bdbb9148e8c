// Run by the script host of Windows, in its old JavaScript: starts the program that the arguments name, with the rest of
// them, but without the console window that Windows opens for Node.
var quoted = []
for (var place = 1; place < WScript.Arguments.length; place += 1) {
  quoted.push('"' + WScript.Arguments(place).replace(/\\+$/, '$&$&') + '"')
}
new ActiveXObject('Shell.Application').ShellExecute(WScript.Arguments(0), quoted.join(' '), '', 'open', 0)
