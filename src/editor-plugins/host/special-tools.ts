/** The tools that do their own work, where the others run one command of the editor. */
import type { Editor } from 'hugerte'
import { computed } from 'vue'
import { errorText } from '@/base/common/error-text'
import { hybridBridgeAsync } from '@/base/bridge'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { t, type TextKey } from '@/base/texts'
import { WS_ACTION } from '@/connection/phone-actions/vocabulary'
import { ACTION_MENU_MAP, type Tool } from '@/notes/editor-toolbar-config'
import { fire, showMessage } from '../shared/events'
import { exportNote } from './export-note'
import { translateLabel } from './labels'
import { changeOpenNote, openNote } from './note-settings'
import { takeFromPhone } from './phone-content'
import { SKIN_LABELS, skinBackground } from './skins'
import type { ToolButton } from './toolbar-tools'

/**
 * The keys are commands of the editor, and insertChoices lists them in this order, ahead of the
 * phone's actions.
 */
const INSERTIONS: Record<string, TextKey> = {
  InsertQnoteVideo: 'home.note-video',
  InsertQnoteDoc: 'home.note-attachment',
  InsertQnoteAudio: 'home.note-recording',
}
/**
 * These act on an attachment that is already in the note, so moreChoices ties them to the caret's
 * place.
 */
const CARD_ACTIONS: Record<string, TextKey> = {
  QnoteDocOpen: 'home.note-open-attachment',
  QnoteDocDownload: 'home.note-download-attachment',
}

/**
 * The command also serves as the button's name, which isToolDisabled looks up among the tools that
 * a block switches off. The labels are translated here, not in the tables, so they are made anew
 * whenever specialTools is computed.
 */
const commandTools = (labels: Record<string, TextKey>) =>
  Object.entries(labels).map(([command, key]): ToolButton => ({ name: command, label: t(key), command }))

/** For the tools of the whole note, which no block at the caret switches off. */
const wholeNote = <T extends Partial<ToolButton>>(tool: T) => ({ ...tool, isDisabled: () => false })

/**
 * These choices set no isDisabled of their own, so the block at the caret can still switch them
 * off by name.
 */
function insertChoices(): ToolButton[] {
  const fromPhone = Object.entries(ACTION_MENU_MAP).map(([name, { action, label }]): ToolButton => {
    return {
      name,
      label: t('home.note-from-phone', translateLabel(label)),
      // The table holds the name of an enum member, which is turned into its value here. Choosing
      // an action that is already pending only scrolls to its bubble, while another action cancels
      // the pending one first.
      run: (editor) => takeFromPhone(editor, WS_ACTION[action]),
    }
  })
  return [...commandTools(INSERTIONS), ...fromPhone]
}

/**
 * All skins share one name, so only the label, the swatch and the captured bgColor tell them
 * apart.
 */
function skinChoices(): ToolButton[] {
  return SKIN_LABELS.map(([bgColor, key]) =>
    wholeNote({
      name: 'PageConfig',
      label: t(key),
      swatch: skinBackground(bgColor),
      // The open note is looked up at the click, not when the menu is built, so the same button
      // serves whichever note is open by then.
      run: () => changeOpenNote({ bgColor }),
      isOn: () => openNote().bgColor === bgColor,
    }),
  )
}

/**
 * The word count and the exports concern the whole note, the card actions one attachment. On the
 * web the exports are left out.
 */
function moreChoices(): ToolButton[] {
  const count = { name: 'count', label: t('home.note-word-count'), run: showWordCount }
  const exports: ToolButton[] = [
    { name: 'word', label: t('home.note-export-as', 'Word'), run: (editor) => exportNote(editor, 'word') },
    { name: 'pdf', label: t('home.note-export-as', 'PDF'), run: (editor) => exportNote(editor, 'pdf') },
  ]
  const cardActions = commandTools(CARD_ACTIONS).map((tool): ToolButton => {
    // `closest` also tests the node itself, so the action is available with the card selected as
    // well as with the caret inside it. This test replaces the usual one by the block's marks.
    return { ...tool, isDisabled: (editor) => !editor.selection.getNode().closest('.plugin-doc') }
  })
  // Only the first list passes through wholeNote, which would overwrite the isDisabled that the
  // card actions have just been given.
  return [...[count, ...(isWeb ? [] : exports)].map(wholeNote), ...cardActions]
}

/** In the active language. */
export const specialTools = computed((): Partial<Record<Tool['component'], Partial<ToolButton>>> => ({
  BtnScreenshot: { label: t('home.note-screenshot'), run: insertScreenshot },
  BtnRichtext: { label: t('home.note-picture'), command: 'InsertQnoteImage' },
  BtnMorecon: { label: t('home.note-insert'), choices: insertChoices() },
  BtnFullscreen: wholeNote({
    label: t('home.full-screen'),
    icon: 'fullscreen',
    run: toggleFullscreen,
    // Asked of the document rather than remembered, so leaving full screen with Esc counts too.
    isOn: () => Boolean(document.fullscreenElement),
  }),
  BtnRemind: wholeNote({
    label: t('home.note-reminder'),
    icon: 'insert-time',
    // A removed reminder is stored as 0, so 0 and a missing time both count as off.
    isOn: () => (openNote().alarmTime ?? 0) > 0,
  }),
  BtnPageConfig: wholeNote({ label: t('home.note-skin'), icon: 'color-picker', choices: skinChoices() }),
  BtnMore: wholeNote({ label: t('home.note-more'), icon: 'more-drawer', choices: moreChoices() }),
  BtnHdwtips: wholeNote({
    label: t('home.note-handwriting-tip'),
    icon: 'info',
    run: (editor) => showMessage(editor, 'info', t('home.note-handwriting-tip')),
  }),
}))

async function insertScreenshot(editor: Editor) {
  // The throw below lands in this function's own catch, so a tool that didn't start and a bridge
  // call that rejects end alike, with a log entry and a message. A code of 1 passes both tests,
  // and nothing is inserted or shown.
  try {
    const { code } = await hybridBridgeAsync('note/openScreenCapture', { hide: false })
    if (code === 0) fire(editor, 'ScreenCaptureInsert')
    // An exit code above zero is also what the user's cancelling gives. Below zero the tool didn't start.
    else if (code == null || code < 0) throw new Error(`The capture tool didn't run: ${code}`)
  } catch (error) {
    commonLog(`The screenshot failed: ${errorText(error)}`, 'error')
    showMessage(editor, 'error', t('home.note-screenshot-failed'))
  }
}

/** The whole page, since menus and toasts stand outside the editor's element. */
function toggleFullscreen() {
  // Both calls return a promise, which the browser rejects when, for example, no user action led
  // to the request. Without the catch that would be an unhandled rejection.
  const change = document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen()
  change.catch((error) => commonLog(`Full screen was refused: ${errorText(error)}`, 'error'))
}

function showWordCount(editor: Editor) {
  // The count comes back on the event itself, so a listener has to set it before `fire` returns; a
  // later answer would be missed.
  showMessage(editor, 'info', t('home.note-words', fire(editor, 'getQnoteWordCount').count))
}
