import { nextTick } from 'vue'

/** After a refused save, focuses the first field with an error, once the error is visible. */
export async function focusWrongField(form: HTMLElement | null | undefined) {
  await nextTick()
  form?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
}
