import type home from '@/lang/en_US/home.json'

/** Why the program can't start: a message for the console, and the text that tells the user in their own language. */
export class StartFailure extends Error {
  constructor(
    message: string,
    readonly text: keyof typeof home,
    /** For the text's placeholder. */
    readonly folder = '',
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}
