/** The accent colour of the style sheets (`--color-accent`), for code that draws or hands out colours itself. */
export const themeColor = '#579CF8'
