// Run by the script host of Windows, in its old JavaScript: shows a text in a box of the system, above all windows.
var ERROR = 16
var ON_TOP = 4096
new ActiveXObject('WScript.Shell').Popup(WScript.Arguments(0), 0, 'Kestova', ERROR + ON_TOP)
