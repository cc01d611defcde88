/** How many login views the page shows. */
export const openLogins = { count: 0 }
