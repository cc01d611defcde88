/** The window in which the user signs in to another party's service (OAuth). Its pages reach nothing of the program. */

/** Resolves with the first address below `redirect` that the window goes to, or undefined when the user closes it. */
type SignInWindow = (url: string, redirect: string) => Promise<string | undefined>

let open: SignInWindow = () => Promise.reject(new Error('The shell has not started'))

export function setSignInWindow(opener: SignInWindow) {
  open = opener
}

/** Rejects when the page can't be loaded. */
export async function signInAt(url: string, redirect: string): Promise<string | undefined> {
  if (![url, redirect].every((address) => /^https?:\/\//.test(address)))
    throw new Error('A sign-in needs web addresses')
  return open(url, redirect)
}
