import { forgetStored, readStoredJson, writeStored } from '../stored-values.ts'
import { useKestovaToast } from './use-kestova-toast.ts'

const KEY = 'kestova.toast.success'

/** Tells of a success before an act that may leave the page. If it does, the next start in this tab tells it again. */
export async function showSuccessAcross(text: string, act: () => Promise<unknown>) {
  useKestovaToast().showSuccess(text)
  writeStored(KEY, JSON.stringify(text), 'sessionStorage')
  await act()
  forgetStored(KEY, 'sessionStorage')
}

export function showKeptSuccess() {
  const text = readStoredJson(KEY, 'sessionStorage')
  forgetStored(KEY, 'sessionStorage')
  if (typeof text === 'string') useKestovaToast().showSuccess(text)
}
