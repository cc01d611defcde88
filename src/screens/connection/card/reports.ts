/** What the device card reports of its use. */
import { sendTask } from '@/analytics/entry-points'
import { CONNECT_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { Storage } from '@/base/common/storage'
import { ACTION_RESULT_DAILOG_TYPE as KIND } from '@/protocol/common/helper-programs'
import type { Prompt, PromptKind } from './prompts'

/**
 * The codes sent as `button`. They are strings and have gaps, so a key's position says nothing
 * about its code.
 */
const CARD_BUTTONS = {
  back: '1',
  transferRecords: '3',
  connectNow: '4',
  connectThis: '5',
  connectAnother: '6',
  disconnect: '7',
  openMirror: '8',
  closeMirror: '9',
  fileManager: '12',
}
const COORDINATION_BUTTONS = { settings: '1', help: '2', turnOn: '3', turnOff: '4' }
const PROMPT_BUTTONS = { cancel: '0', confirm: '1', middle: '2' }

/**
 * A kind without a row is never reported, and one without `answered` is reported only when shown.
 * The switch-off prompt is such a case: pressing its button sends nothing.
 */
const PROMPT_EVENTS: Partial<Record<PromptKind, { shown: EVENT; answered?: EVENT }>> = {
  [KIND.DIALOG_KEY_MOUSE_COOPERATION_CONFLICT]: {
    shown: EVENT.SCREEN_COORDINATION_CONFLICT_SHOW,
    answered: EVENT.SCREEN_COORDINATION_CONFLICT_CLICK,
  },
  [KIND.DAILOG_QUOR_SCREEN_BIZ_CONFLICT]: {
    shown: EVENT.COORDINATION_SCREEN_CONFLICT_SHOW,
    answered: EVENT.COORDINATION_SCREEN_CONFLICT_CLICK,
  },
  [KIND.DAILOG_MOBILE_DEVICE_NEED_CLOSE_OTHER_KEYMOUSECOOPERATION]: {
    shown: EVENT.COORDINATION_OTHER_DEVICE_CONFLICT_SHOW,
    answered: EVENT.COORDINATION_OTHER_PHONE_CONFLICT_CLICK,
  },
  [KIND.DAILOG_PHONE_PAD_PC_SYNC_KEYMOUSECOOPERATION]: {
    shown: EVENT.COORDINATION_OTHER_PAD_SHOW,
    answered: EVENT.COORDINATION_OTHER_PAD_CLICK,
  },
  [KIND.DAILOG_MOBILED_DEVICE_KEYMOUSECOOPERATION_SWITCH_OFF]: { shown: EVENT.COORDINATION_FAILED_SHOW },
}

export function reportCardClick(button: keyof typeof CARD_BUTTONS, page_type?: string) {
  sendTask({ eventId: EVENT.DEVICE_APP_PAGE_CLICK, params: { button: CARD_BUTTONS[button], page_type } })
}

export function reportCoordinationClick(button: keyof typeof COORDINATION_BUTTONS, page_type?: string) {
  sendTask({ eventId: EVENT.COORDINATION_CARD_BTN_CLICK, params: { button: COORDINATION_BUTTONS[button], page_type } })
}

/**
 * Runs only for prompts that really open. One that a stored switch answers by itself is reported
 * neither as shown nor as answered.
 */
export function reportPromptShown(kind: PromptKind, page_type?: string) {
  const eventId = PROMPT_EVENTS[kind]?.shown
  if (eventId) sendTask({ eventId, params: { exposure: '1', page_type } })
}

export function reportPromptAnswer(
  { kind, switchKey }: Prompt & { kind: PromptKind },
  button: keyof typeof PROMPT_BUTTONS,
  page_type?: string,
) {
  const eventId = PROMPT_EVENTS[kind]?.answered
  // Reads the switch at the moment of the click; a tick is stored at once, so it already counts.
  // Confirming a ticked screen conflict sends `click: '1'` and `is_repeat: '1'`. For a prompt
  // without a switch this is undefined, and spreading it adds no field.
  const repeat = switchKey && { is_repeat: Storage.getItem(switchKey) ? '1' : '0' }
  if (eventId) sendTask({ eventId, params: { click: PROMPT_BUTTONS[button], page_type, ...repeat } })
}
