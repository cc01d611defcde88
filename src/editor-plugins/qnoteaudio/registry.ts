/** The recordings of the open note, with their numbers and controllers. */
import type { Editor } from 'hugerte'
import { findInNote } from '../shared/dom'
import { BLOCK, RECORD } from './audio-block'
import { AudioBlockController } from './audio-block-controller'

declare module 'hugerte' {
  interface Editor {
    metaDataAudioMedia: AudioRegistry
  }
}

interface Entry {
  id: string
  index: number
  audioControllerInstance: AudioBlockController
}

export class AudioRegistry {
  /** Whether a recorder is running. The notes wait for it before they leave the note. */
  recording = false
  private entries: Entry[] = []

  constructor(private readonly editor: Editor) {}

  get controllers() {
    return this.entries.map((entry) => entry.audioControllerInstance)
  }

  get maxRecordingIndex() {
    return Math.max(0, ...this.entries.map(({ index }) => index))
  }

  add(id: string, index: number): AudioBlockController {
    const audioControllerInstance = new AudioBlockController(this.editor, id, index)
    this.entries.push({ id, index, audioControllerInstance })
    return audioControllerInstance
  }

  find(id: string | undefined) {
    return this.controllers.find((controller) => controller.id === id)
  }

  /** Forgets the blocks that are gone. A recorder doesn't outlive its block. */
  pruneAudioRegistry() {
    this.keepOnly((controller) => Boolean(controller.pluginElement))
  }

  clear() {
    this.keepOnly(() => false)
  }

  /** Adds the blocks that an undo has brought back. */
  adoptBlocks() {
    for (const { dataset } of findInNote(this.editor, `${BLOCK} ${RECORD}`)) {
      if (!this.find(dataset.fileUid)) this.add(dataset.fileUid!, Number(dataset.index) || this.maxRecordingIndex + 1)
    }
  }

  private keepOnly(isKept: (controller: AudioBlockController) => boolean) {
    for (const controller of this.controllers) if (!isKept(controller)) controller.abandon()
    this.entries = this.entries.filter((entry) => isKept(entry.audioControllerInstance))
  }
}
