// Loaded by Node for Windows before the program. Makes up for the differences between Wine and Windows.
import childProcess from 'node:child_process'
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { Socket } from 'node:net'
import { promisify } from 'node:util'

// Wine tells every program the folders of this machine's user. The player of a test has others.
const home = process.env.KESTOVA_TEST_HOME
if (home)
  Object.assign(process.env, {
    USERPROFILE: home,
    APPDATA: `${home}\\AppData\\Roaming`,
    LOCALAPPDATA: `${home}\\AppData\\Local`,
    TEMP: `${home}\\Temp`,
    TMP: `${home}\\Temp`,
  })

// Wine can't resolve paths of more than 260 characters, but Node can, step by step.
fs.promises.realpath = promisify(fs.realpath)

// Wine's script host rejects the argument for the language, and knows it by the file's ending.
const { spawn } = childProcess
childProcess.spawn = (program, args, ...options) =>
  spawn(program, Array.isArray(args) ? args.filter((argument) => argument !== '//E:JScript') : args, ...options)

syncBuiltinESMExports()

// Wine refuses this setting, which would make every `fetch` fail.
Socket.prototype.setKeepAlive = function () {
  return this
}
