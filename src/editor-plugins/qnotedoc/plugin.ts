/** Attachments: `qnote-audio2` and `qnote-doc` both ways. Documents come from the phone; none can be inserted here. */
import type { AstNode, Editor } from 'hugerte'
import { chooseFiles } from '../filemanager/choose-files'
import { originOf, runFileCommand } from '../filemanager/file-work'
import { openOrDownload, openWithSystem } from '../filemanager/open-file'
import { storedFileOf } from '../filemanager/stored-files'
import { addBlockRules, attributesOf, dataOf, isCopy } from '../shared/block-rules'
import { delegateEvent, sendTask } from '../shared/events'
import { AUDIO_EXTENSIONS, extensionOf, IMAGE_EXTENSIONS, VIDEO_EXTENSIONS } from '../shared/file-names'
import { checkBlockWeightLimit } from '../shared/limits'
import { createNode } from '../shared/markup'
import { recoverFailedResources } from '../shared/resources'
import { buildDocBlock } from './doc-block'

const CARD = '.plugin-doc'

export default function qnotedoc(editor: Editor) {
  // Both elements share one pair of converters. On the way in the element's name tells them apart,
  // on the way out data-qnote-tag does.
  addBlockRules(editor, 'qnote-audio2', { parse: (stored) => parseCard(editor, stored), serialize: serializeCard })
  addBlockRules(editor, 'qnote-doc', { parse: (stored) => parseCard(editor, stored), serialize: serializeCard })
  editor.on('PreInit', () => editor.formatter.register('qnotedoc', { block: 'div', classes: 'plugin-doc' }))

  const recover = (card: HTMLElement) =>
    recoverFailedResources(editor, card.matches('.plugin-attach') ? '文档' : '音频')
  delegateEvent(editor, '.plugin-doc-null-retry', 'click', (link) => recover(link.closest(CARD)!))
  delegateEvent(editor, CARD, 'dblclick', (card, event) => {
    // The order matters: a card with both classes is recovered and not opened. The event is
    // stopped only when the card is about to open, so a double click on a failed card still
    // reaches outer handlers.
    if (card.matches('.canrecover')) recover(card)
    if (card.matches('.load-error')) return
    event.stopPropagation()
    openOrDownload(editor, card)
  })

  // With no card at the selection this is an empty object, so the commands below must cope with a
  // missing guid, name and type.
  const selectedCard = () => editor.selection.getNode().closest<HTMLElement>(CARD)?.dataset ?? {}
  editor.addCommand('QnoteDocOpen', () => void openWithSystem(editor, selectedCard().guid, '未检测到Office软件'))
  editor.addCommand('QnoteDocDownload', () => {
    const { guid, name = '', type = '' } = selectedCard()
    // Adds the type only where the name doesn't end in it yet, whatever the case: "Report" with
    // type pdf becomes "Report.pdf", "Report.PDF" stays as it is.
    const filename = !type || name.toLowerCase().endsWith(`.${type.toLowerCase()}`) ? name : `${name}.${type}`
    runFileCommand(editor, 'DownloadFile', { metaId: storedFileOf(editor, guid)?.metaId, filename })
  })

  const allMedia = [...AUDIO_EXTENSIONS, ...IMAGE_EXTENSIONS, ...VIDEO_EXTENSIONS]
  editor.addCommand('InsertQnoteAudio2', () => choose(editor, 'qnote-audio2', AUDIO_EXTENSIONS, '21'))
  editor.addCommand('InsertQnoteDoc', () => choose(editor, 'qnote-doc', allMedia, '22'))
  editor.ui.registry.addButton('qnotedoc', {
    text: '附件',
    tooltip: '附件',
    onAction: () => editor.execCommand('InsertQnoteDoc'),
  })
}

function choose(editor: Editor, name: string, extensions: string[], buttonNumber: string) {
  // The limit is checked before the chooser opens, so nobody picks files that would then be turned
  // away.
  if (checkBlockWeightLimit(editor, { name })) return
  chooseFiles({ extensions }, (files) => {
    sendTask(editor, 'INSERT_SUCCESS', { btn_name: buttonNumber })
    editor.execCommand('InsertQnoteDocFiles', false, { files })
  })
}

/**
 * The origin is spread first, so the fields named here win over equal ones in it. The result is
 * the empty string when buildDocBlock refuses the file.
 */
function parseCard(editor: Editor, element: AstNode) {
  const stored = attributesOf(element)
  const { name, type, size, updatetime, duration } = stored
  const isAudio = element.name === 'qnote-audio2'
  return buildDocBlock(editor, { ...originOf(editor, stored), name, type, size, updatetime, duration, isAudio })
}

function serializeCard(card: AstNode) {
  // Only a card marked as done is turned into an element; in any other state the caller gets
  // undefined.
  if (card.attr('data-file-done') !== '1') return undefined
  // False for a card that is no copy, and spreading false adds nothing to the attributes below.
  const copy = isCopy(card) && { copy: '1', ...dataOf(card, 'metaid') }
  if (card.attr('data-qnote-tag') === 'qnote-doc') {
    return createNode('qnote-doc', {
      ...dataOf(card, 'name', 'type', 'size', 'updatetime', 'filename'),
      ...copy,
      alt: '文档',
    })
  }
  // For a name with the extension mp3 this ends in "&srctype=audio/mp3". It is written out only
  // for a copy; other audio cards are stored without a src.
  const src = `${card.attr('src') ?? ''}&srctype=audio/${extensionOf(card.attr('data-name') ?? '')}`
  return createNode('qnote-audio2', {
    ...dataOf(card, 'name', 'type', 'size', 'duration', 'updatetime', 'filename'),
    ...(copy && { ...copy, src, isAudio: 'true' }),
    alt: '音频',
  })
}
