/** What the system itself offers to encrypt small things with, for the signed-in user alone. */
export interface UserEncryption {
  encrypt(data: Uint8Array): Buffer
  /** Throws for what another user, or another machine, has encrypted. */
  decrypt(data: Uint8Array): Buffer
}

export async function findUserEncryption(): Promise<UserEncryption | undefined> {
  if (process.platform !== 'win32') return undefined
  return (await import('./user-encryption.windows.ts')).createUserEncryption()
}
