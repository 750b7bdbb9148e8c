/*
 * In the phone build, marks the body for styling and lets the back button dismiss the topmost
 * layer, if the runtime reports that button.
 */
import { getPhone } from '../build.ts'
import { dismissTop } from '../navigation/back-dismiss.ts'

export default function phone() {
  const runtime = getPhone()
  if (!runtime) return
  document.body.classList.add('phone-app')
  runtime.onBackButton?.(dismissTop)
}
