import { isPhone } from '../build.ts'

export default function phone() {
  if (isPhone()) document.body.classList.add('phone-app')
}
