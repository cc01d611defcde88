/** `qnote-audio` both ways. */
import type { AstNode, Editor } from 'hugerte'
import { AUDIO } from '../filemanager/file-blocks'
import { runFileCommand } from '../filemanager/file-work'
import { guidOfFile, storedFileOf } from '../filemanager/stored-files'
import { attributesOf, dataOf, isCopy, isStored, resourceOf } from '../shared/block-rules'
import { parseBlock } from '../shared/blocks'
import { fire } from '../shared/events'
import { makeResourceFileName, timeFromResourceFileName } from '../shared/file-names'
import { newResourceGuid } from '../shared/ids'
import { createNode } from '../shared/markup'
import { audioGuidByName } from '../shared/resources'
import { buildAudioBlock, newAudioId } from './audio-block'
import { createAudio } from './playback'

/**
 * Gives the element a fresh id, registers a controller under it and returns the block to show. An
 * ordinary recording keeps its file; one marked as a copy gets a guid, a file name and a number of
 * its own.
 */
export function parseRecording(editor: Editor, element: AstNode) {
  const { filename = '', copy, metaid, name, index, createdate, duration, rinfo, type } = attributesOf(element)
  const registry = editor.metaDataAudioMedia
  const id = newAudioId(editor)
  const guid = audioGuidByName(filename) || (guidOfFile(editor, filename) ?? '')
  const data = {
    guid,
    filename,
    metaid: metaid || storedFileOf(editor, guid)?.metaId,
    // Some versions of the phone's app have written this for a missing name.
    name: name === 'undefined' ? '录音' : name,
    index: Number(index) || 0,
    createdate: createdate || String(timeFromResourceFileName(filename) || ''),
    duration,
    rinfo,
    type,
  }

  if (copy !== '1') {
    registry.add(id, data.index)
    // Without a file name there is no address to ask for, and the block is built as missing.
    if (filename) fire(editor, 'GuidToURL', { uid: id, guid, filename, callback: () => void createAudio(editor, id) })
    return buildAudioBlock(id, data, filename ? 'stored' : 'missing')
  }

  const nguid = newResourceGuid()
  // Read before the new controller is added, or it would count itself. With recordings 1 and 4 in
  // the note, the copy gets number 5 and the name 录音5.
  const number = registry.maxRecordingIndex + 1
  const own = { guid: nguid, filename: makeResourceFileName('RECD', nguid), name: `录音${number}`, index: number }
  registry.add(id, number)
  editor.audioUploading = true
  runFileCommand(editor, 'CopyFile', {
    uid: id,
    metaid: data.metaid,
    nguid,
    filename: own.filename,
    typename: AUDIO.name,
  })
  // The copy's own guid, file name, name and number come last, so they override those of the
  // source, while its duration and creation date stay.
  const block = parseBlock(editor, buildAudioBlock(id, { ...data, ...own }, 'copying'))
  // The editor leaves such an element out of the content it serializes, so a block still marked
  // this way isn't saved.
  block.attr('data-mce-bogus', 'all')
  return block
}

/**
 * Gives nothing for a block whose recording isn't stored. A copy is written with its metaid
 * instead of rinfo, which sends it down the copying branch of parseRecording when it is read
 * again.
 */
export function serializeRecording(block: AstNode) {
  const record = resourceOf(block)
  if (!isStored(record)) return undefined
  return createNode('qnote-audio', {
    ...dataOf(record, 'name', 'filename', 'type', 'createdate'),
    ...(isCopy(block) ? { copy: '1', ...dataOf(record, 'metaid') } : { rinfo: record.attr('data-qnote-rinfo') ?? '' }),
    ...dataOf(record, 'duration', 'index'),
  })
}
