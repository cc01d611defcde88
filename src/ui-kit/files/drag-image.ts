/** The small picture under the pointer while files are dragged out of the window: an icon with the number of files. */

const ICON_SIZE = 60
const PICTURE_SIZE = 70
const MOST_SHOWN = 99

/** The picture as a detached element; `renderDragImage` makes a PNG of it. */
export function genDragImage(iconSrc: string, count: number): HTMLElement {
  const box = document.createElement('div')
  Object.assign(box.style, { position: 'relative', width: '65px', height: '65px', padding: '5px' })

  const icon = document.createElement('img')
  Object.assign(icon.style, { width: `${ICON_SIZE}px`, height: `${ICON_SIZE}px` })
  // With an empty `alt`, a picture that fails to load leaves no mark.
  icon.alt = ''
  icon.src = iconSrc

  const badge = document.createElement('div')
  badge.textContent = count > MOST_SHOWN ? `${MOST_SHOWN}+` : String(count)
  Object.assign(badge.style, {
    position: 'absolute',
    left: '50px',
    top: '0',
    width: '20px',
    height: '20px',
    borderRadius: '10px',
    background: '#F55353',
    color: '#fff',
    font: `${count > MOST_SHOWN ? 10 : 12}px/20px sans-serif`,
    letterSpacing: '0',
    textAlign: 'center',
  })

  box.append(badge, icon)
  return box
}

/** Draws an element whose styles and pictures are all written into it, and gives a PNG data address. */
export async function renderDragImage(element: HTMLElement): Promise<string> {
  const markup = new XMLSerializer().serializeToString(element)
  const svg =
    `<svg xmlns="http://www.w3.org/2000/svg" width="${PICTURE_SIZE}" height="${PICTURE_SIZE}">` +
    `<foreignObject width="100%" height="100%">${markup}</foreignObject></svg>`
  const picture = new Image(PICTURE_SIZE, PICTURE_SIZE)
  picture.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
  await picture.decode()

  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = PICTURE_SIZE
  canvas.getContext('2d')!.drawImage(picture, 0, 0)
  return canvas.toDataURL('image/png')
}
