/** What the adb server answers when it can't do what it was asked. */
export class FailError extends Error {
  override name = 'FailError'

  constructor(text: string) {
    super(`Failure: '${text}'`)
  }
}

/** Whether the device has left or was never there. Also recognises such errors after a bring-up step has wrapped them. */
export function isDeviceNotFound(error: unknown): boolean {
  const { name, message } = error as Error
  return name === 'FailError' && message.startsWith('Failure:') && message.endsWith("not found'")
}
