/** The cookies that the program's browser holds, for the login page's own server. */
export interface Cookie {
  name: string
  value: string
}

type CookieReader = (url: string) => Promise<Cookie[]>

let read: CookieReader = () => Promise.reject(new Error('The shell has not started'))

export function setCookieReader(reader: CookieReader) {
  read = reader
}

export const fetchWebviewCookie: CookieReader = (url) => read(url)
