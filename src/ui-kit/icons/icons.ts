/**
 * The icon sheet: every SVG file in this folder and below it becomes one symbol of the page, "#icon-" and the file's
 * name. To add an icon, add its file: a line drawing on 24 x 24, like its neighbours. `svg-icon` shows them.
 */
const files = import.meta.glob<string>('./**/*.svg', { query: '?raw', import: 'default', eager: true })

const SHEET_ID = 'icon-sheet'

const drawings = new Map(Object.entries(files).map(([path, svg]) => [path.replace(/^.*\/|\.svg$/g, ''), svg]))

export const iconNames = [...drawings.keys()].sort()

const turning = new Set(iconNames.filter((name) => drawings.get(name)!.includes('data-turns')))

/** Whether the icon is mirrored on right-to-left pages. Such an icon's file has `data-turns`. */
export const turnsWithText = (name: string) => turning.has(name)

function toSymbol(name: string, svg: string): string {
  return svg.replace(/^[^]*?<svg/, `<symbol id="icon-${name}"`).replace(/<\/svg>\s*$/, '</symbol>')
}

if (!document.getElementById(SHEET_ID)) {
  const symbols = [...drawings].map(([name, svg]) => toSymbol(name, svg)).join('')
  const sheet = `<svg id="${SHEET_ID}" aria-hidden="true" style="position:absolute;width:0;height:0">${symbols}</svg>`
  document.body.insertAdjacentHTML('afterbegin', sheet)
}
