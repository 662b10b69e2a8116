/** The sentence for the person that a caught failure carries. */
export function errorMessage(error: unknown): string {
  if (error instanceof Error) return error.message || 'Something went wrong.';
  return String(error);
}
