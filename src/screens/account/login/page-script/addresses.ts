/** How the login view and its page script read the account site's addresses. */

/** Without query and fragment, which hold the codes of a sign-in. */
export const bareAddress = (url: string) => url.replace(/[?#].*$/s, '')

/** The whole address must match: a foreign page could carry a redirect address in its query. */
export const isRedirectPage = (url: string, redirectUrls: string[]) => redirectUrls.includes(bareAddress(url))
