/** The route that the main window shows, for code below the screens. The router keeps it up to date. */
export const shownRoute: { name?: string | symbol } = {}
