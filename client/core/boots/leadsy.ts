/**
 * Has no effect but a line in the console.
 */
export default function leadsy() {
  console.log('[leadsy] disabled for this environment')
}
