import type home from '@/lang/en_US/home.json'

/** An error that the user is told about: a message for the console, and the text that explains it in their language. */
export class UserError extends Error {
  constructor(
    message: string,
    readonly text: keyof typeof home,
    /** For the text's placeholder. */
    readonly detail = '',
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}
