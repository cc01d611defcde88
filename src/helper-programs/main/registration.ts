/** The address under which a native helper program registers at the helper hub. */

/** The id may hold what a phone calls itself: nothing in it may end the address, or the command line around it. */
export function registrationPath(module: string, appHashId: string): string {
  return `/${module}?hashId=${appHashId.replace(/[^\w.:~-]/gu, encodeURIComponent)}`
}
