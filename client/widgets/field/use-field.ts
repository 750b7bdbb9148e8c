import { computed, useAttrs, useId } from 'vue'
import { controlAttributes } from './control-attributes.ts'

/** The inputs that every form field has, whatever its control is. */
export interface FieldProps {
  label: string
  /** If false, only screen readers get the label. */
  showLabel?: boolean
  /** Shows the label before the control, in a column that all fields of a narrow form share. */
  labelBeside?: boolean
  /** Shown beside the label, such as "Optional". */
  labelNote?: string | undefined
  /** Shows a star beside the label. */
  required?: boolean
  /** A line below the control. An error replaces it. */
  hint?: string | undefined
  /** What is wrong with the value. The control turns red. */
  error?: string | undefined
  disabled?: boolean
}

/**
 * Connects a control with the label, hint and error of its `FieldFrame`. Bind `control` to the element that gets the
 * focus.
 */
export function useField(props: Readonly<Partial<FieldProps>>) {
  const attrs = useAttrs()
  const ownId = useId()
  const id = computed(() => (typeof attrs['id'] === 'string' ? attrs['id'] : ownId))
  const noteId = computed(() => `${id.value}-note`)

  const control = computed(() => ({
    'aria-label': props.label,
    ...controlAttributes(attrs),
    id: id.value,
    disabled: props.disabled ?? false,
    ...(props.required && { 'aria-required': true }),
    ...(props.error && { 'aria-invalid': true }),
    'aria-describedby': props.hint || props.error ? noteId.value : undefined,
  }))

  return { props, attrs, id, noteId, control }
}
export type Field = ReturnType<typeof useField>
