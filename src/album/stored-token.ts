/** The latest upload token. It is kept until the window closes. */

const KEY = 'stsToken'

export const storedStsToken = () => sessionStorage.getItem(KEY) ?? ''
export const storeStsToken = (token: string) => sessionStorage.setItem(KEY, token)
