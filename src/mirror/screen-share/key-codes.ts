/** Translates the browser's key events into Android's. */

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

/** X, C and V become Android's cut, copy and paste keys. */
const WITH_CTRL: Record<number, number | undefined> = { 88: 277, 67: 278, 86: 279 }

const SHIFT_CTRL_ALT = [16, 17, 18]

export const isModifier = ({ keyCode }: KeyboardEvent) => SHIFT_CTRL_ALT.includes(keyCode)

export function toPhoneKey({ type, keyCode, ctrlKey, shiftKey }: KeyboardEvent): PhoneKey {
  return {
    action: type === 'keydown' ? KeyAction.DOWN : KeyAction.UP,
    keycode: (ctrlKey && WITH_CTRL[keyCode]) || KEY_CODES[keyCode],
    metastate: shiftKey ? 1 : 0,
    ...(shiftKey && { shiftKey }),
  }
}
