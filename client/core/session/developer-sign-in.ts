import { useConfig } from '../config.ts'
import { failureText } from '../service/http.ts'
import type { AuthenticatedAccount } from './account.ts'

interface DeveloperAnswer {
  token: string
  /** In seconds. */
  expiresIn: number
  accountId: string
  email: string
}

export interface DeveloperSignIn {
  token: string
  tokenExpiry: number
  account: AuthenticatedAccount
}

export async function signInAsDeveloper(admin: boolean): Promise<DeveloperSignIn | undefined> {
  try {
    const response = await fetch(`${useConfig().serviceUrl}/api/dev/login`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ admin }),
    })
    if (!response.ok) {
      console.error('Dev login failed:', response.status, await response.text())
      return undefined
    }
    const { token, expiresIn, accountId, email }: DeveloperAnswer = await response.json()
    return {
      token,
      tokenExpiry: Date.now() + expiresIn * 1000,
      account: { accountId, email, pictureLink: '', authBio: '' },
    }
  } catch (error) {
    console.error('Dev login error:', failureText(error))
    return undefined
  }
}
