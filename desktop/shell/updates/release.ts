import { createPublicKey, verify } from 'node:crypto'
import { z } from 'zod'

/** A version of the program, as one file that installs it on one operating system. */
export const release = z.object({
  version: z.string().regex(/^\d+(\.\d+)*$/),
  /** As Node names it, such as "win32". */
  platform: z.string().min(1),
  /** Lies beside the feed. The name becomes part of an address and of a path. */
  file: z.string().regex(/^\w[\w.-]*$/),
  size: z.int().positive(),
  sha512: z.hash('sha512'),
})
export type Release = z.infer<typeof release>

/** What the feed holds. */
export const signedRelease = release.extend({ signature: z.base64() })

/** The text that is signed. It holds every field, so that none can be replaced by that of another release. */
export const signedText = ({ version, platform, file, size, sha512 }: Release): Buffer =>
  Buffer.from(['kestova-release', version, platform, file, size, sha512].join('\n'))

/** The key is an Ed25519 public key: base64 of its SPKI form. */
export function isSigned({ signature, ...signed }: z.infer<typeof signedRelease>, publicKey: string): boolean {
  const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' })
  return key.asymmetricKeyType === 'ed25519' && verify(null, signedText(signed), key, Buffer.from(signature, 'base64'))
}

/** The feed's file for one operating system. */
export const feedFileOf = (platform: string) => `${platform}.json`
