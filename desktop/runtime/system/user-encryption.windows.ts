/*
 * Encrypts and decrypts small data with the system's own functions. Both functions take the same
 * parameters, so one converter serves them: it passes the bytes with their size, copies the result
 * into a Buffer and frees what Windows allocated.
 */
import koffi from 'koffi'
import type { UserEncryption } from './user-encryption.ts'

interface DataBlob {
  size: number
  data: unknown
}

/**
 * With this flag a call fails instead of showing a window of its own.
 */
const NEVER_ASK = 1

export function createUserEncryption(): UserEncryption {
  const crypt32 = koffi.load('crypt32.dll')
  const free = koffi.load('kernel32.dll').func('void* LocalFree(void* memory)')
  koffi.struct('DataBlob', { size: 'uint32_t', data: 'void*' })
  const parameters = 'DataBlob* input, void* name, void* salt, void* reserved, void* prompt, uint32_t flags'
  const bind = (name: string) => crypt32.func(`bool ${name}(${parameters}, _Out_ DataBlob* output)`)

  const convert = (call: ReturnType<typeof bind>) => (data: Uint8Array) => {
    const output: Partial<DataBlob> = {}
    const input: DataBlob = { size: data.length, data }
    if (!call(input, null, null, null, null, NEVER_ASK, output)) throw new Error('Windows did not convert the data')
    try {
      return Buffer.from(koffi.decode(output.data, 'uint8_t', output.size ?? 0) as Uint8Array)
    } finally {
      // The caller owns this memory; the copy above must be finished before it goes.
      free(output.data)
    }
  }

  return { encrypt: convert(bind('CryptProtectData')), decrypt: convert(bind('CryptUnprotectData')) }
}
