/** How a request rejects when the server no longer accepts the login. Other failures come as strings or replies. */
export class LoginExpired extends Error {}
