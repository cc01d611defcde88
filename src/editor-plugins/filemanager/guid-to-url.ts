/** Answers `GuidToURL`: finds the address of a block's file, and shows the file or that it is missing. */
import type { Editor } from 'hugerte'
import { sourcePath } from '@/data/files/source-path'
import { fitVideo } from '../qnotevideo/video-size'
import { findAll } from '../shared/dom'
import { later, log, type NoteEvents } from '../shared/events'
import { changeQuietly } from '../shared/quiet-change'
import { fileManager, markLoadFailed } from '../shared/resources'
import { changeFileBlock, findFileBlock, setSource, type FileBlock } from './file-blocks'
import { isFileThere, isLocalFile, probeMedia, probePicture } from './probes'
import { addressesOf, storedFileOf, type Addresses } from './stored-files'

type Request = NoteEvents['GuidToURL']
type Show = (editor: Editor, request: Request, addresses: Addresses) => Promise<void> | void

/**
 * An `id` counts only together with a `domain`, and the pair goes before the guid. With an address
 * the block is shown at once; without one it goes on waiting until the timer of `giveUpLater`
 * marks it.
 */
export async function resolveFile(editor: Editor, request: Request) {
  if (!fileManager()) return
  const { uid, guid, id, domain } = request
  if (!guid && !(id && domain)) log(editor, `[GuidToURL get metaid error] ${guid} ${id} ${uid}`)
  const addresses = await addressesOf(id && domain ? { metaId: id, domain } : storedFileOf(editor, guid))
  if (editor.removed) return
  // Stored before anything is shown: `showVideo` adds its facts to this entry, and after an undo
  // `restoreFileBlocks` shows the block from it without another look-up.
  if (uid && addresses) editor.uploadSuccessStore[uid] = { src: addresses.origin, guid }
  if (addresses) await showFile(editor, request, addresses)
  // Without its block, the request is one of a note that has been left.
  else if (!uid || findFileBlock(editor, uid)) giveUpLater(editor, request)
}

/**
 * The block is looked up again here, after the wait for the address. A request without a block, or
 * with an element that `SHOW` doesn't list, goes to `showByGuid`.
 */
export const showFile: Show = (editor, request, addresses) =>
  (SHOW[findFileBlock(editor, request.uid)?.element ?? ''] ?? showByGuid)(editor, request, addresses)

function giveUpLater(editor: Editor, { uid, guid, id, domain, filename }: Request) {
  const timer = later(editor, editor.noResourceLoadPendingTime, () => {
    log(editor, `[GuidToURL getPeviewUrl error] ${filename} ${guid} ${id} ${domain}`)
    // `replace` does nothing when `prehide` is gone, so a block that was shown in the meantime
    // isn't marked as failed.
    changeFileBlock(editor, uid, ({ block }) => block.classList.replace('prehide', 'load-error'))
  })
  editor.noResourceLoadPending.add(timer)
}

export function cancelPendingTimers(editor: Editor) {
  for (const timer of editor.noResourceLoadPending) clearTimeout(timer)
  editor.noResourceLoadPending.clear()
}

/**
 * `change` runs for the block and for its twin, but the callback runs once, even when the block is
 * gone.
 */
function showLoaded(editor: Editor, { uid, callback }: Request, change: (found: FileBlock) => void) {
  changeFileBlock(editor, uid, (found) => {
    found.block.classList.remove('prehide')
    change(found)
  })
  if (!editor.removed) callback?.()
}

function showFailed(editor: Editor, uid: string | undefined, origin: string, logLine: string) {
  log(editor, logLine)
  changeFileBlock(editor, uid, ({ block, resource }) => {
    markLoadFailed(block)
    resource.classList.remove('showthumb')
    resource.removeAttribute('data-mce-src')
    resource.dataset.src = origin
  })
}

const showPicture: Show = async (editor, request, { origin, thumb }) => {
  const { uid, guid } = request
  // The thumbnail stands in, marked by `showthumb`, until the original has loaded or failed. After
  // an undo it is empty and this step is skipped.
  if (thumb) {
    changeFileBlock(editor, uid, ({ resource }) => {
      setSource(resource, thumb)
      resource.classList.add('showthumb')
    })
  }
  const width = await probePicture(origin)
  if (width === undefined) return showFailed(editor, uid, origin, `[GuidToURL image onerror] ${guid} ${origin}`)
  showLoaded(editor, request, ({ resource }) => {
    // Taken from the original and not from the thumbnail: a picture 640 pixels wide gets `640px`.
    resource.setAttribute('width', `${width}px`)
    resource.classList.remove('showthumb')
    setSource(resource, origin)
  })
}

const showRecording: Show = async (editor, request, { origin }) => {
  if (await probeMedia(origin, 'canplaythrough'))
    showLoaded(editor, request, ({ resource }) => setSource(resource, origin))
  else showFailed(editor, request.uid, origin, `[GuidToURL audio onerror] ${request.guid} `)
}

const showVideo: Show = async (editor, request, { origin, thumb }) => {
  const { uid, guid } = request
  const isThere = await isFileThere(origin)
  changeFileBlock(editor, uid, ({ resource }) => {
    // `JSON.stringify` puts the address in quotes, so a bracket or blank in it doesn't end the
    // `url(...)`.
    resource.parentElement!.style.backgroundImage = isThere && thumb ? `url(${JSON.stringify(thumb)})` : ''
    if (isThere) setSource(resource, origin)
  })
  if (!isThere) return showFailed(editor, uid, origin, `[GuidToURL video onerror] ${guid} ${origin}`)

  const facts = await probeMedia(origin, 'loadeddata')
  // `showFile` comes here only when `uid` has a block, and both of its callers make sure of the
  // entry first. Undefined facts add nothing.
  Object.assign(editor.uploadSuccessStore[uid!]!, facts)
  showLoaded(editor, request, ({ block, resource }) => {
    // Without facts the file is there but the browser can't play it, so the block still counts as
    // loaded.
    if (facts) return fitVideo(editor, resource, facts)
    // The system's player may still know the format.
    resource.classList.add('loadfail')
    block.querySelector('.plugin-video-play')?.setAttribute('data-duration', '')
  })
}

const showCard: Show = async (editor, { uid, guid }, { origin }) => {
  const isThere = fileManager()!.IS_WEB || (await isFileThere(origin))
  changeFileBlock(editor, uid, ({ block }) => {
    // A card carries the address on the block itself, and a local file as a plain path.
    setSource(block, isLocalFile(origin) ? sourcePath(origin) : origin)
    block.classList.remove('prehide')
  })
  if (!isThere) showFailed(editor, uid, origin, `[GuidToURL doc onerror] ${guid} `)
}

/** For the picture of a block of another kind, such as a layout. */
const showByGuid: Show = (editor, request, { origin }) => {
  // Every element with this guid gets the address, whether or not it belongs to the block `uid`,
  // which follows below.
  changeQuietly(editor, () => {
    for (const element of findAll(editor.getBody(), `[data-guid="${CSS.escape(request.guid ?? '')}"]`))
      setSource(element, origin)
  })
  showLoaded(editor, request, ({ resource }) => setSource(resource, origin))
}

const SHOW: Partial<Record<string, Show>> = {
  'qnote-image': showPicture,
  'qnote-shorthand': showPicture,
  'qnote-audio': showRecording,
  'qnote-video': showVideo,
  'qnote-audio2': showCard,
  'qnote-doc': showCard,
}
