import { failureText } from '../service/http.ts'

const steps = new Map<string, () => unknown>()
const logoutSteps = new Map<string, () => unknown>()

/** Stores that hold something of the signed-in user say here how to forget it. */
export function onSessionEnd(label: string, forget: () => unknown) {
  steps.set(label, forget)
}

/** For steps that need a valid session, such as removing a push registration. */
export function onBeforeLogout(label: string, step: () => unknown) {
  logoutSteps.set(label, step)
}

/** A failed step never keeps a user signed in. */
export async function guardTeardown(label: string, step: () => unknown) {
  try {
    await step()
  } catch (error) {
    console.warn(`session teardown: ${label} failed (proceeding anyway)`, failureText(error))
  }
}

export function forgetUser() {
  for (const [label, forget] of steps) void guardTeardown(label, forget)
}

export async function finishWithSession() {
  for (const [label, step] of logoutSteps) await guardTeardown(label, step)
}
