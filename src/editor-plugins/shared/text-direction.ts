/** Each line runs in the direction of its first letter. No style or attribute tells which that is. */
import { closest } from './dom'

export const RIGHT_TO_LEFT_LETTER = /(?=\p{L})[\p{Script=Arabic}\p{Script=Hebrew}]/u

export const firstLetter = (text: string) => /\p{L}/u.exec(text)?.[0]

export const isInRightToLeftLine = (node: Node) =>
  RIGHT_TO_LEFT_LETTER.test(firstLetter(closest(node, 'p, li')?.textContent ?? '') ?? '')
