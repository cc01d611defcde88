/**
 * A page may not set the header `Cookie`, and what it puts into the browser's cookie store is written to the profile. So
 * our pages send cookies under this name, and the shell renames the header as the request leaves.
 */
export const COOKIE_HEADER = 'x-shell-cookie'
