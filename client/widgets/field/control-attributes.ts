/** What a caller adds to a field goes to the control inside it, except for its place and look: those are the field's. */
export function controlAttributes({ class: _class, style: _style, ...control }: Record<string, unknown>) {
  return control
}
