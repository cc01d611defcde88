/** Log lines of the device manager. An error given beside the message is written after it. */
export const log = (message: string, error?: unknown) => globalThis.__log?.info(`[devicemanager]${message}`, error)
