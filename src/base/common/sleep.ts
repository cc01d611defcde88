/** A pause in asynchronous code. It can't be cut short: a wait that must end with an attempt takes a signal. */
export const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))
