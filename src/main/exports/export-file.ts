/** Turns the HTML text of a document into a PDF or a Word file, and lets the user save files where they like. */
import { ExportFileCode, type ExportResult } from '@/base/common/service-bridge'
import { completeFile } from '@/platform/main/temporary-paths'
import { chooseSavePath } from '@/platform/main/dialogs'
import { openDocument, type OffscreenDocument } from '@/platform/main/offscreen-document'
import { copyFile } from 'node:fs/promises'
import type { BridgeHandlers } from '@/base/main/bridge'
import type { Block, Picture } from './document-content'
import type { PictureBytes } from './word-document'

export const exportOperations: BridgeHandlers<'common'> = {
  async triggerExportFile({ contentStr, type, landscape = false }, reply) {
    // The reply waits for the whole export, including the closing of its document. A type that
    // matches neither branch gets no reply.
    if (type === 'pdf') reply(await exported('pdf', contentStr, (document) => document.printToPdf({ landscape })))
    else if (type === 'word') reply(await exported('word', contentStr, toWord))
  },

  async exportDialogSave(path) {
    try {
      // The suggested name is what follows the last slash: "/a/b/dot.png" gives "dot.png".
      const target = await chooseSavePath(path.split('/').at(-1)!)
      if (target) await completeFile(target, (file) => copyFile(path, file))
    } catch (error) {
      __log.error('exportDialogSave error: ', error)
    }
  },
}

/**
 * Reports a failure as a result with the failed code and no data, so callers needn't catch. A
 * failure to close the document is just logged and doesn't change the result.
 */
async function exported(
  type: 'pdf' | 'word',
  html: string,
  make: (document: OffscreenDocument) => Promise<Uint8Array>,
): Promise<ExportResult> {
  // Stays undefined when opening fails, and then there is nothing to close.
  let document: OffscreenDocument | undefined
  try {
    document = await openDocument(html)
    // This await must stay inside the try block: returning the bare promise would close the
    // document while it is still being read or printed.
    const data = await make(document)
    return { msg: `${type}导出成功`, code: ExportFileCode.ENUM_RESULT_SUCCESS, data }
  } catch (error) {
    __log.error(`>>>>${type}文件导出失败`, error)
    return { msg: `${type}文件导出失败`, code: ExportFileCode.ENUM_RESULT_FAILED }
  } finally {
    await document?.close().catch((error) => __log.error('An exported document could not be removed: ', error))
  }
}

async function toWord(document: OffscreenDocument): Promise<Uint8Array> {
  const [{ readContent }, { writeWordDocument }] = await Promise.all([
    import('./document-content'),
    import('./word-document'),
  ])
  const blocks = await document.read(readContent)
  const pictures: PictureBytes = new Map()
  // The map is keyed by the Picture objects themselves, so the writer must get these same blocks,
  // not copies. A picture that can't be rendered either fails the whole export.
  for (const picture of picturesIn(blocks)) pictures.set(picture, await pictureFile(document, picture))
  return writeWordDocument(blocks, pictures)
}

/**
 * Tables can be nested, so this goes down into the content of their cells.
 */
function picturesIn(blocks: Block[]): Picture[] {
  return blocks.flatMap((block) =>
    'rows' in block
      ? block.rows.flat().flatMap((cell) => picturesIn(cell.content))
      : block.content.flatMap((inline) => ('picture' in inline ? [inline.picture] : [])),
  )
}

const JPEG_QUALITY = 90

/** The first bytes of the picture formats that Word can show. */
const KINDS = { png: '89504e47', jpeg: 'ffd8ff', gif: '47494638', bmp: '424d' }

/** The picture's own file, or a PNG rendering when Word doesn't know its format. */
async function pictureFile(document: OffscreenDocument, picture: Picture) {
  const bytes = await document.resource(picture.address).catch(() => undefined)
  // Four bytes give eight hex digits, while some marks are shorter. A file starting ffd8ffe0
  // matches the jpeg mark ffd8ff. An unreadable file gives an empty string, which matches none.
  const start = bytes?.subarray(0, 4).toString('hex') ?? ''
  const kind = Object.entries(KINDS).find(([, mark]) => start.startsWith(mark))?.[0]
  if (!bytes || !kind) return { bytes: await document.picture(picture), kind: 'png' }
  return { bytes: kind === 'jpeg' ? await upright(bytes) : bytes, kind }
}

/** Word shows a photo as the camera has stored it, which may be on its side. */
async function upright(jpeg: Buffer): Promise<Buffer> {
  const { default: sharp } = await import('sharp')
  const { orientation = 1 } = await sharp(jpeg).metadata()
  // A missing orientation counts as 1, upright. Such a photo keeps its bytes, so it loses no
  // quality by being encoded again.
  return orientation > 1 ? sharp(jpeg).autoOrient().jpeg({ quality: JPEG_QUALITY }).toBuffer() : jpeg
}
