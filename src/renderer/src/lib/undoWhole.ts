/**
 * For the `ref` of a text area with a `value`: React writes each letter into its default value too, which would
 * make every letter a step of its own for undo.
 */
export function undoWhole(field: HTMLTextAreaElement | null): void {
  if (field) Object.defineProperty(field, 'defaultValue', { value: '', writable: true, configurable: true });
}
