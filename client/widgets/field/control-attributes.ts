/** Attributes for the control inside a field: all except class and style, which belong to the field itself. */
export function controlAttributes({ class: _class, style: _style, ...control }: Record<string, unknown>) {
  return control
}
