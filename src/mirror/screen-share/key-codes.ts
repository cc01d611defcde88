/** Translates the browser's key events into Android's. */
import { isMac } from '@/base/browser'

export enum KeyAction {
  DOWN = 0,
  UP = 1,
}

export interface PhoneKey {
  action: KeyAction
  /** Absent for a key that the phone doesn't have. */
  keycode?: number
  metastate: 0 | 1
  shiftKey?: true
}

const run = (browser: number, android: number, length: number) =>
  Object.fromEntries(Array.from({ length }, (_, at) => [browser + at, android + at]))

// prettier-ignore
const KEY_CODES: Record<number, number | undefined> = {
  // Digits, keypad digits, letters.
  ...run(48, 7, 10), ...run(96, 7, 10), ...run(65, 29, 26),
  // Editing and moving. End is the phone's end-call key, Home its home key.
  8: 67, 9: 61, 12: 28, 13: 66, 20: 115, 27: 111, 32: 62, 33: 92, 34: 93, 35: 6, 36: 3,
  37: 21, 38: 19, 39: 22, 40: 20, 45: 124, 46: 112,
  // The rest of the keypad.
  106: 17, 107: 81, 108: 66, 109: 69, 110: 56, 111: 76, 144: 143,
  // Punctuation.
  186: 74, 187: 70, 188: 55, 189: 69, 190: 56, 191: 76, 192: 68, 219: 71, 220: 73, 221: 72, 222: 75,
  // Firefox has codes of its own for semicolon, equals and minus.
  59: 74, 61: 70, 173: 69,
}

/** X, C and V become Android's cut, copy and paste keys, on macOS with Command too. */
const WITH_CTRL: Record<number, number | undefined> = { 88: 277, 67: 278, 86: 279 }

/** What the phone's keys type, without and with Shift, from the first key code on. */
const CHARACTERS: [first: number, plain: string, shifted: string][] = [
  [7, '0123456789', ')!@#$%^&*('],
  [17, '*', '*'],
  [29, 'abcdefghijklmnopqrstuvwxyz', 'ABCDEFGHIJKLMNOPQRSTUVWXYZ'],
  [55, ',.', '<>'],
  [62, ' ', ' '],
  [68, "`-=[]\\;'/", '~_+{}|:"?'],
  [81, '+', '+'],
]

const SHIFT_CTRL_ALT = [16, 17, 18]

/** Names of keys that type nothing, such as "Enter" and "F1"; all others report what they type. */
const KEY_NAME = /^[A-Z]\w+$/

export const isModifier = ({ keyCode }: KeyboardEvent) => SHIFT_CTRL_ALT.includes(keyCode)

/** Whether the browser is about to type a character. With Ctrl, Alt or Command a key is a shortcut, unless it is AltGr's. */
export function isTyping(event: KeyboardEvent): boolean {
  const isShortcut = event.ctrlKey || event.metaKey || (event.altKey && !isMac)
  return !KEY_NAME.test(event.key) && (!isShortcut || event.getModifierState('AltGraph'))
}

/** Whether the phone types the same character when it gets the key. */
export const typesOnPhone = ({ keycode = 0, shiftKey }: PhoneKey, character: string | null) =>
  CHARACTERS.some(([first, plain, shifted]) => (shiftKey ? shifted : plain)[keycode - first] === character)

export function toPhoneKey(event: KeyboardEvent): PhoneKey {
  const { type, key, keyCode, code, ctrlKey, metaKey, shiftKey } = event
  // For a letter that isn't Latin Firefox reports 0 or the code of some sign, so the place decides: "KeyC" for Ctrl+C.
  const latin = key > '~' && code.startsWith('Key') ? code.charCodeAt(3) : keyCode
  return {
    action: type === 'keydown' ? KeyAction.DOWN : KeyAction.UP,
    keycode: ((ctrlKey || metaKey) && WITH_CTRL[latin]) || KEY_CODES[latin],
    metastate: shiftKey ? 1 : 0,
    ...(shiftKey && { shiftKey }),
  }
}
