/** The pictures of image layouts: showing them, framing them, and putting a new one into a slot. */
import type Cropper from 'cropperjs'
import type { Editor } from 'hugerte'
import { storedFileOf } from '../filemanager/stored-files'
import { isLoadingNote } from '../shared/blocks'
import { findInNote } from '../shared/dom'
import { delegateEvent, fire, showMessage } from '../shared/events'
import { makeResourceFileName } from '../shared/file-names'
import { newResourceGuid } from '../shared/ids'
import { changeQuietly } from '../shared/quiet-change'
import { fileManager } from '../shared/resources'
import { coverFit, createLayoutCropper, encodeCanvas } from './cropper'
import { imageSlotMarkup } from './markup'
import { addResource, copyFile, storeFile } from './picture-files'

const CONTAINER = '.image-editor-container'
const FAILURE_TEXT = '图片添加失败'
const ACCEPTED = 'image/gif,image/png,image/jpeg,image/jpg'

/**
 * Goes up to the container and down again to its image, so a button or mask anywhere in a slot
 * leads to the picture. The element must lie in a container that holds one: the result is used
 * without a check.
 */
const pictureOf = (element: Element) =>
  element.closest(CONTAINER)!.querySelector<HTMLImageElement>('.image-editor-image')!
const slotOf = (picture: Element) => picture.closest<HTMLElement>('.image-editor')!

/**
 * The two classes exclude each other: after a call exactly one of them is set.
 */
function setEditing(container: Element, isEditing: boolean) {
  container.classList.toggle('active', isEditing)
  container.classList.toggle('overflow', !isEditing)
}

/**
 * An address is kept per guid and serves each picture that bears it. refreshLayoutCroppers drives
 * the work: an unknown guid is asked for or copied, and both ways lead back to another refresh,
 * which frames the pictures once the address is there. What the user moves lives only in the
 * cropper until finishImageEdit writes it into the picture's data.
 */
export class PictureSlots {
  /** By element, not by guid: a copy of a layout shows the same picture, framed by itself. */
  private readonly layoutCroppers = new Map<HTMLImageElement, { cropper: Cropper; size: string }>()
  /** By guid, for the open note. Undefined while the answer is awaited. */
  private readonly addresses = new Map<string, string | undefined>()

  constructor(private readonly editor: Editor) {
    const on = (selector: string, eventName: string, handler: (element: HTMLElement) => void) =>
      delegateEvent(editor, selector, eventName, (element, event) => {
        event.stopPropagation()
        handler(element)
      })
    on('.image-editor-progress .finish', 'click', () => this.finishImageEdit())
    on(
      '.image-editor-mask',
      'dblclick',
      (mask) => this.layoutCroppers.has(pictureOf(mask)) && this.startEditing(pictureOf(mask)),
    )
    on('.image-editor-add', 'click', (button) => this.choosePicture(pictureOf(button)))
    // Clearing also tells a running copy that its note is gone: its entry can no longer be
    // deleted, and copyFromOtherNote stops there.
    editor.on('BeforeSetContent', () => void (isLoadingNote(editor) && this.addresses.clear()))
    // A level that was taken during an upload would keep the host waiting for ever.
    editor.on('Undo Redo', () => {
      for (const picture of findInNote(editor, '.image-editor-image[data-file-done="0"]'))
        delete picture.dataset.fileDone
    })
    editor.on('remove', () => this.layoutCroppers.forEach(({ cropper }) => cropper.destroy()))
  }

  /** Gives each picture of the note a cropper of its slot's size. Undo and paste bring pictures without one. */
  refreshLayoutCroppers() {
    // Croppers of pictures that have left the document are destroyed first. Deleting from a Map
    // while walking its keys is allowed.
    for (const picture of this.layoutCroppers.keys()) if (!picture.isConnected) this.dropCropper(picture)
    for (const picture of findInNote(this.editor, '.image-editor-image[data-guid]') as HTMLImageElement[]) {
      const guid = picture.dataset.guid!
      const address = this.addresses.get(guid)
      // Must come before the choice below: without the copy mark, the picture is resolved like any
      // other instead of being copied again.
      if (storedFileOf(this.editor, guid)) delete picture.dataset.copy
      // Three states are told apart: a text is a known address, a key with undefined is a request
      // still under way, and no key means that nobody has asked yet. Testing only the value would
      // start a second request at each refresh.
      if (address) this.frame(picture, address)
      else if (this.addresses.has(guid)) continue
      else if (picture.dataset.copy) void this.copyFromOtherNote(picture)
      else this.resolve(guid)
    }
  }

  /** Only now is the place of the picture stored. */
  finishImageEdit() {
    for (const container of findInNote(this.editor, `${CONTAINER}.active`)) {
      const picture = pictureOf(container)
      const canvas = this.layoutCroppers.get(picture)?.cropper.getCanvasData()
      // The new place and the end of the editing state go into one undo level. A canvas without
      // width leaves the stored place as it was.
      this.editor.undoManager.transact(() => {
        if (canvas?.width) picture.dataset.cropper = encodeCanvas(canvas)
        setEditing(container, false)
      })
    }
  }

  private startEditing(picture: HTMLImageElement) {
    // Ends the framing of other pictures first, which also stores their places.
    this.finishImageEdit()
    setEditing(picture.closest(CONTAINER)!, true)
  }

  private resolve(guid: string, whenShown?: () => void) {
    const { editor } = this
    const source = editor.metaSourceMap?.[guid]
    // Set before the event is fired, so that a refresh in the meantime passes over this guid.
    this.addresses.set(guid, undefined)
    const callback = () => {
      // The address is read from the picture itself, so whoever answers must have set its src
      // before calling back. If no picture has the guid any more, the key is removed and a later
      // refresh may ask again.
      const shown = findInNote(editor, '.image-editor-image').find(({ dataset }) => dataset.guid === guid)
      if (shown) this.addresses.set(guid, shown.getAttribute('src')!)
      else this.addresses.delete(guid)
      // The refresh comes before whenShown, because startEditing is meant for a picture that
      // already has its cropper.
      this.refreshLayoutCroppers()
      whenShown?.()
    }
    // A new picture is not among the note's resources until the note is saved.
    fire(editor, 'GuidToURL', {
      guid,
      callback,
      ...(typeof source === 'object' && { id: source.metaId, domain: source.domain }),
    })
  }

  /** When the copy fails the slot becomes an empty one. */
  private async copyFromOtherNote(picture: HTMLImageElement) {
    const { editor } = this
    const { guid = '', filename = '', metaid = '' } = picture.dataset
    // Several pictures may share the guid. The entry makes a refresh skip the others, so one copy
    // serves them all.
    this.addresses.set(guid, undefined)
    picture.dataset.fileDone = '0'
    const stored = await copyFile(metaid, filename)
    // Another note may have been opened meanwhile.
    if (editor.removed || !this.addresses.delete(guid)) return
    if (stored) addResource(editor, guid, filename, stored)
    else showMessage(editor, 'error', FAILURE_TEXT)
    // Updates each picture with the guid, not just the one that started the copy. The refresh
    // comes last: it drops the croppers of slots that were replaced and looks up the address of
    // those that were filled.
    changeQuietly(editor, () => {
      for (const each of findInNote(editor, `.image-editor-image[data-guid="${guid}"]`)) {
        if (stored) Object.assign(each.dataset, { metaid: stored.metaId, fileDone: '1' })
        else editor.dom.setOuterHTML(each.closest(CONTAINER)!, imageSlotMarkup({}))
      }
      this.refreshLayoutCroppers()
    })
    // The result isn't needed; the content is read for the effects that reading has.
    editor.getContent()
    fileManager()?.onUploadProgress?.()
  }

  private frame(picture: HTMLImageElement, address: string) {
    const slot = slotOf(picture)
    const size = `${slot.offsetWidth}x${slot.offsetHeight}`
    // The size is the key for reuse: a slot of 300 by 200 gives "300x200", and the next refresh
    // returns here. At 320 by 200 the cropper is destroyed and built anew.
    if (this.layoutCroppers.get(picture)?.size === size) return
    this.dropCropper(picture)
    setEditing(picture.closest(CONTAINER)!, false)
    // Cropper.js hides the image it works on with this class, and markup that undo or paste brings
    // back can still carry it.
    picture.classList.remove('cropper-hidden')
    picture.src = address
    this.layoutCroppers.set(picture, { cropper: createLayoutCropper(slot, picture), size })
  }

  private dropCropper(picture: HTMLImageElement) {
    this.layoutCroppers.get(picture)?.cropper.destroy()
    this.layoutCroppers.delete(picture)
  }

  private choosePicture(picture: HTMLImageElement) {
    this.finishImageEdit()
    const input = Object.assign(document.createElement('input'), { type: 'file', accept: ACCEPTED, hidden: true })
    // Choosing and cancelling both remove the input. After a cancellation there is no file, and
    // the slot stays untouched.
    input.onchange = input.oncancel = () => {
      input.remove()
      if (input.files?.[0]) void this.uploadLayoutImage(picture, input.files[0])
    }
    document.body.append(input)
    input.click()
  }

  /** The slot keeps what it shows until the new picture is stored, and so also when that fails. */
  private async uploadLayoutImage(picture: HTMLImageElement, file: File) {
    const { editor } = this
    // The host waits for this mark before it saves.
    picture.dataset.fileDone = '0'
    // Decoding comes first, as a test: a file the browser can't read as an image gives undefined
    // here and is never stored. The bitmap also supplies the size for the first placement.
    const bitmap = await createImageBitmap(file).catch(() => undefined)
    const stored = bitmap && (await storeFile(file))
    delete picture.dataset.fileDone
    if (editor.removed) return
    if (!stored) showMessage(editor, 'error', FAILURE_TEXT)
    else if (picture.isConnected) {
      const guid = newResourceGuid()
      const slot = slotOf(picture)
      const filename = makeResourceFileName('IMG', guid, file.name)
      addResource(editor, guid, filename, stored)
      // Needed although the slot keeps its size: frame compares only sizes, and would otherwise
      // return early and go on showing the old picture.
      this.dropCropper(picture)
      // Guid, place and file name change together, so that one undo brings back the former picture
      // with its own place.
      editor.undoManager.transact(() => {
        const cropper = encodeCanvas(coverFit(slot.offsetWidth, slot.offsetHeight, bitmap.width, bitmap.height))
        Object.assign(picture.dataset, {
          guid,
          cropper,
          filename,
          metaid: stored.metaId,
          fileDone: '1',
        })
        picture.closest<HTMLElement>(CONTAINER)!.dataset.cropperId = guid
        slot.classList.add('hasCropper')
      })
      this.resolve(guid, () => picture.isConnected && this.startEditing(picture))
    }
    bitmap?.close()
    fileManager()?.onUploadProgress?.()
  }
}
