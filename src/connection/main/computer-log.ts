/** Log lines about this computer and what it reaches. An error given beside the message is written after it. */
export const log = (message: string, error?: unknown) => globalThis.__log?.info(`[connction-manager]${message}`, error)
