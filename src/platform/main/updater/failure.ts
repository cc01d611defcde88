/** The ways in which an update can fail that its user must tell apart. Any other failure is a plain `Error`. */
export enum FailureKind {
  /** The new application isn't signed by whoever signed the running one. */
  SIGNATURE = 'signature',
  DIGEST = 'digest',
  NETWORK = 'network',
  /** The feed answers, but not with a release that can be used. */
  FEED = 'feed',
  /** macOS: the user refused to give an administrator's rights. */
  UNAUTHORIZED = 'unauthorized',
}

export class UpdateFailure extends Error {
  constructor(
    readonly kind: FailureKind,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}
