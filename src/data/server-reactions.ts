/** What the page's state does when a server's reply says something about the account or the network. */
export interface ServerReactions {
  /** The server no longer accepts the login. */
  logOut(): void
  /** Web build: the same, found by the HTTP status. */
  clearWebUser(): void
  /** The outcome of a request: "200" or the failure's text. */
  setFbNetStatus(outcome: string): void
}

export let serverReactions: ServerReactions = { logOut() {}, clearWebUser() {}, setFbNetStatus() {} }

/** The stores stand above the data layer, so they inject these reactions. */
export function reactToServers(reactions: ServerReactions) {
  serverReactions = reactions
}
