/** Whatever was thrown, as a string for a log line: an error's message, or an object's JSON. */
export function errorText(error: unknown): string {
  if (error instanceof Error) return error.message
  return typeof error === 'object' ? JSON.stringify(error) : String(error)
}
