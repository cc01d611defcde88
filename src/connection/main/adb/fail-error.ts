/** What the adb server answers when it can't do what it was asked. */
export class FailError extends Error {
  override name = 'FailError'

  constructor(text: string) {
    super(`Failure: '${text}'`)
  }
}

/** True when the device has left, or was never there. A step that marked the failure as its own keeps name and message. */
export function isDeviceNotFound(error: unknown): boolean {
  const { name, message } = error as Error
  return name === 'FailError' && message.startsWith('Failure:') && message.endsWith("not found'")
}
