// Signs a new version of the desktop program and puts it into the folder from which programs update themselves.
//
//   node scripts/sign-release.mjs --new-key release-key.pem
//     creates the key pair and prints the public key, which the program reads from KESTOVA_RELEASE_KEY
//   node scripts/sign-release.mjs --key release-key.pem --file Kestova-Setup.exe --feed <folder>
//     publishes the file as the version in package.json and for this operating system, unless --version or --platform
//     say otherwise. The local service offers what is in .cache/service/files/releases.
import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, sign } from 'node:crypto'
import { copyFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { parseArgs } from 'node:util'
import { tsImport } from 'tsx/esm/api'

const { feedFileOf, release, signedText } = await tsImport('../desktop/shell/updates/release.ts', import.meta.url)
const { ownVersion } = await tsImport('../shared/version.ts', import.meta.url)

const text = { type: 'string' }
const { values } = parseArgs({
  options: {
    'new-key': text,
    key: text,
    version: { type: 'string', default: ownVersion },
    file: text,
    feed: text,
    platform: { type: 'string', default: process.platform },
  },
})

function makeKey(path) {
  const { privateKey } = generateKeyPairSync('ed25519')
  // Fails if the file exists: programs already installed trust that key alone, so it must not be overwritten.
  writeFileSync(path, privateKey.export({ format: 'pem', type: 'pkcs8' }), { flag: 'wx', mode: 0o600 })
  console.log(createPublicKey(privateKey).export({ format: 'der', type: 'spki' }).toString('base64'))
}

function signRelease({ key, version, file, feed, platform }) {
  const content = readFileSync(file)
  const signed = release.parse({
    version,
    platform,
    file: basename(file),
    size: content.length,
    sha512: createHash('sha512').update(content).digest('hex'),
  })
  const signature = sign(null, signedText(signed), createPrivateKey(readFileSync(key))).toString('base64')
  mkdirSync(feed, { recursive: true })
  copyFileSync(file, join(feed, signed.file))
  // Written last, so that the feed never offers a file that isn't there yet.
  writeFileSync(join(feed, feedFileOf(platform)), `${JSON.stringify({ ...signed, signature }, null, 2)}\n`)
  console.log(`${signed.file} is offered as version ${version} for ${platform}`)
}

if (values['new-key']) makeKey(values['new-key'])
else if (values.key && values.file && values.feed) signRelease(values)
else {
  console.error('Give either --new-key, or --key, --file and --feed.')
  process.exit(1)
}
