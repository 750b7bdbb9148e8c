// Loaded by Node for Windows before the program, to make up for what Wine does otherwise than Windows.
import childProcess from 'node:child_process'
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { Socket } from 'node:net'
import { promisify } from 'node:util'

// Wine gives each program that it starts the folders of this machine's user; a test's player has others.
const home = process.env.KESTOVA_TEST_HOME
if (home)
  Object.assign(process.env, {
    USERPROFILE: home,
    APPDATA: `${home}\\AppData\\Roaming`,
    LOCALAPPDATA: `${home}\\AppData\\Local`,
    TEMP: `${home}\\Temp`,
    TMP: `${home}\\Temp`,
  })

// Wine resolves no path of more than 260 characters; Node can do it step by step.
fs.promises.realpath = promisify(fs.realpath)

// Its script host knows a script's language by its name alone.
const { spawn } = childProcess
childProcess.spawn = (program, args, ...options) =>
  spawn(program, Array.isArray(args) ? args.filter((argument) => argument !== '//E:JScript') : args, ...options)

syncBuiltinESMExports()

// Each `fetch` would fail at this wish, which Wine refuses.
Socket.prototype.setKeepAlive = function () {
  return this
}
