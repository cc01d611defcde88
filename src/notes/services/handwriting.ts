/** A handwriting note keeps its pages as pictures in a zip archive. This turns them into markup for the editor. */
import { escapeMarkup } from '@/base/common/escape-markup'
import { NOTE_TYPE_HAND_WRITE, type Note, type Resource } from '../common/records'
import { element } from './markup'

/**
 * The shape expected of `info.json` in the archive. `pages` holds bare names, without folder or
 * extension, and its order is the order of the pictures in the markup.
 */
interface PageIndex {
  orientation: number | string
  pages: string[]
}

export async function getHdwContent(note: Note): Promise<string> {
  const archive = note.resources?.find(({ mime }) => mime === 'hdw')
  if (!archive) throw new Error('手写笔无资源')
  const [{ unzipSync, strFromU8 }, data] = await Promise.all([import('fflate'), download(archive)])
  const entries = unzipSync(new Uint8Array(await data.arrayBuffer()))
  // Names the missing entry in the error, where `strFromU8` or `Blob` would otherwise be handed
  // `undefined`.
  const entry = (name: string) => {
    if (!entries[name]) throw new Error(`The handwriting archive has no ${name}`)
    return entries[name] as Uint8Array<ArrayBuffer>
  }

  const { orientation, pages }: PageIndex = JSON.parse(strFromU8(entry('info.json')))
  const pictures = pages.map((name) => {
    // For a page named `p1` this reads `thumbnails/p1.webp`. One page without its picture fails
    // the whole note.
    const src = URL.createObjectURL(new Blob([entry(`thumbnails/${name}.webp`)], { type: 'image/webp' }))
    return element('qnote-hdw', { name, src })
  })
  const attributes = { qnotetype: NOTE_TYPE_HAND_WRITE, orientation, guid: note.guid }
  return element('qnote-title', attributes, escapeMarkup(note.title ?? '')) + pictures.join('')
}

/**
 * Turns the transfer's callbacks into one promise. The first outcome settles it, and later ones
 * have no effect.
 */
async function download({ resourceKey, name, domainAddr }: Resource): Promise<Blob> {
  const { DownloadFile, SaveType } = await import('@/data/files')
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Error('手写笔资源加载失败'))
    // Without a key nothing would be queued, and nothing ever finish.
    if (!resourceKey) return fail()
    const transfer = new DownloadFile({
      metaInfos: [{ metaId: resourceKey, filename: name, domain: domainAddr ?? undefined }],
      saveType: SaveType.Memory,
      // A success whose data isn't an object is rejected too, since the caller goes on to read it
      // as a Blob.
      onFinish: ({ status }, data) => (status === 'success' && typeof data === 'object' ? resolve(data) : fail()),
    })
    // Accepts a `start` with or without a promise. If a rejection weren't caught here, the caller
    // might wait forever.
    Promise.resolve(transfer.start()).catch(fail)
  })
}
