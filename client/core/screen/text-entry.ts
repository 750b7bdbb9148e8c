const NO_TEXT = new Set(['range', 'checkbox', 'radio', 'button', 'submit', 'reset', 'color', 'file', 'image'])

/** While such an element has the focus, letters are text and no shortcuts. */
export function takesText(element: Element | EventTarget | null): boolean {
  if (element instanceof HTMLInputElement) return !NO_TEXT.has(element.type)
  return (
    element instanceof HTMLTextAreaElement ||
    element instanceof HTMLSelectElement ||
    (element instanceof HTMLElement && element.isContentEditable)
  )
}

const INPUT_METHOD_KEY_CODE = 229

/** Keys of an input method, such as the Enter that ends a Japanese word. Some browsers tell only by the code. */
export const isInputMethodKey = ({ isComposing, keyCode }: KeyboardEvent) =>
  isComposing || keyCode === INPUT_METHOD_KEY_CODE
