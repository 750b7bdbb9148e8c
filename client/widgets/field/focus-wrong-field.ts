import { nextTick } from 'vue'

/** After a refused save: the first field that is wrong takes the focus, once its error is in sight. */
export async function focusWrongField(form: HTMLElement | null | undefined) {
  await nextTick()
  form?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
}
