/** Where the native helper programs find this program, and under which address each registers at the helper hub. */
export const LOCAL_SERVER_PORT = 19199

/** The id may hold what a phone calls itself: nothing in it may end the address, or the command line around it. */
export function registrationPath(module: string, appHashId: string): string {
  return `/${module}?hashId=${appHashId.replace(/[^\w.:~-]/gu, encodeURIComponent)}`
}
