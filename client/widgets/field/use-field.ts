import { computed, useAttrs, useId } from 'vue'
import { controlAttributes } from './control-attributes.ts'

/** What every field of a form can be told, whatever its control is. */
export interface FieldProps {
  label: string
  /** Without it, only screen readers say the label. */
  showLabel?: boolean
  /** The shown label stands before the control, in a column that all fields of a narrow form share. */
  labelBeside?: boolean
  /** Beside the shown label, such as "Optional". */
  labelNote?: string | undefined
  /** A star beside the shown label says that the field can't stay empty. */
  required?: boolean
  /** A line below the control, until an error takes its place. */
  hint?: string | undefined
  /** What is wrong with the value; the control turns red. */
  error?: string | undefined
  disabled?: boolean
}

/**
 * Connects a control with the label, hint and error of its `FieldFrame`: bind `control` to the element that takes the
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
