// Draws the icons that the system shows outside the windows, all from the one logo.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import sharp from 'sharp'

const LOGO = 'static/logo.svg'
const ICO_SIZES = [16, 32, 48, 256]
const ICNS_SIZES = { ic11: 32, ic07: 128, ic08: 256, ic09: 512 }
const DOTS_PER_INCH = 400

const draw = (size: number) => sharp(LOGO, { density: DOTS_PER_INCH }).resize(size).png().toBuffer()

export async function drawIcons(folder: string) {
  mkdirSync(folder, { recursive: true })
  writeFileSync(`${folder}/logo.ico`, ico(await Promise.all(ICO_SIZES.map(draw))))
  writeFileSync(`${folder}/snoretoast.png`, await draw(128))
  writeFileSync(`${folder}/macIconTemplate@2x.png`, await drawOutline(36))
}

/** The application's icon: a header and a picture of each size, all beginning with their type and length. */
export async function drawMacIcon(): Promise<Buffer> {
  function block(type: string, ...content: Buffer[]) {
    const whole = Buffer.concat([Buffer.from(type), Buffer.alloc(4), ...content])
    whole.writeUInt32BE(whole.length, 4)
    return whole
  }
  const pictures = Object.entries(ICNS_SIZES).map(async ([type, size]) => block(type, await draw(size)))
  return block('icns', ...(await Promise.all(pictures)))
}

/** macOS colours the menu bar's icons itself: it takes the shape without its ground. */
function drawOutline(size: number): Promise<Buffer> {
  const shape = readFileSync(LOGO, 'utf8')
    .replace(/<rect[^>]*#ground[^>]*>/, '')
    .replaceAll('#fff', '#000')
  return sharp(Buffer.from(shape), { density: DOTS_PER_INCH }).resize(size).png().toBuffer()
}

/** An icon file is a table of its pictures, followed by them. */
function ico(pictures: Buffer[]): Buffer {
  const HEADER = 6
  const ENTRY = 16
  const table = Buffer.alloc(HEADER + ENTRY * pictures.length)
  table.writeUInt16LE(1, 2)
  table.writeUInt16LE(pictures.length, 4)
  let offset = table.length
  pictures.forEach((picture, at) => {
    const entry = HEADER + ENTRY * at
    // 256 pixels are written as 0.
    table.writeUInt8(ICO_SIZES[at]! % 256, entry)
    table.writeUInt8(ICO_SIZES[at]! % 256, entry + 1)
    table.writeUInt16LE(1, entry + 4)
    table.writeUInt16LE(32, entry + 6)
    table.writeUInt32LE(picture.length, entry + 8)
    table.writeUInt32LE(offset, entry + 12)
    offset += picture.length
  })
  return Buffer.concat([table, ...pictures])
}
