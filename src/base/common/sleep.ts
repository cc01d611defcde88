/** A pause in asynchronous code. It can't be cut short: a wait that must end with an attempt takes a signal. */
export const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/** Runs the function after the given time, and settles as it does. */
export const delay = <T>(ms: number, work: () => T | Promise<T>): Promise<T> => sleep(ms).then(work)
