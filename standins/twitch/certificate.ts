/*
 * Builds a certificate by writing its binary form byte by byte, since node:crypto makes keys and
 * signatures but no certificates. `value` wraps content in a kind and a length, and the other
 * helpers nest such values in one another. `makeCertificate` lists what is stated about the
 * holder, signs those bytes with the fresh private key, and joins statement, algorithm and
 * signature into the PEM text that it returns beside the key.
 */
import { createSign, generateKeyPairSync, randomBytes } from 'node:crypto'

const YEARS = 10

/** A value of a certificate's binary form (DER): its kind, its length, then its content. */
function value(kind: number, ...content: readonly (Uint8Array | readonly number[])[]) {
  const bytes = Buffer.concat(content.map((part) => Uint8Array.from(part)))
  const { length } = bytes
  // Lengths below 128 take one byte. Longer ones come after a byte that tells how many follow: 300
  // becomes 0x82, 1, 44.
  const size = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255]
  return Buffer.concat([Uint8Array.from([kind, ...size]), bytes])
}
const list = (...content: readonly Uint8Array[]) => value(0x30, ...content)
const identifier = (...bytes: readonly number[]) => value(0x06, bytes)
/**
 * Cuts off the century and the milliseconds, which leaves twelve digits in UTC before the Z.
 */
const time = (date: Date) => value(0x17, Buffer.from(`${date.toISOString().slice(2, 19).replaceAll(/[-:T]/g, '')}Z`))

const SHA256_WITH_CURVE = list(identifier(0x2a, 0x86, 0x48, 0xce, 0x3d, 0x04, 0x03, 0x02))
const COMMON_NAME = identifier(0x55, 0x04, 0x03)
const OTHER_NAMES = identifier(0x55, 0x1d, 0x11)

const nameOf = (text: string) => list(value(0x31, list(COMMON_NAME, value(0x0c, Buffer.from(text)))))
const pem = (der: Uint8Array) =>
  `-----BEGIN CERTIFICATE-----\n${Buffer.from(der).toString('base64').replaceAll(/.{64}/g, '$&\n')}\n-----END CERTIFICATE-----\n`

/** A self-signed certificate for this computer alone. Programs that connect must be told to trust it. */
export function makeCertificate() {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'prime256v1' })
  const now = new Date()
  const end = new Date(now)
  end.setFullYear(end.getFullYear() + YEARS)
  const localhost = value(0x82, Buffer.from('localhost'))
  const address = value(0x87, [127, 0, 0, 1])

  const statement = list(
    value(0xa0, value(0x02, [2])), // the third version, which has more names
    value(0x02, [1], randomBytes(8)),
    SHA256_WITH_CURVE,
    nameOf('localhost'),
    list(time(now), time(end)),
    nameOf('localhost'),
    publicKey.export({ type: 'spki', format: 'der' }),
    value(0xa3, list(list(OTHER_NAMES, value(0x04, list(localhost, address))))),
  )
  // Signs the finished bytes, so this same `statement` must go into the certificate below. One
  // built again would have another random number and wouldn't match.
  const signature = createSign('SHA256').update(statement).sign(privateKey)
  return {
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    certificate: pem(list(statement, SHA256_WITH_CURVE, value(0x03, [0], signature))),
  }
}
