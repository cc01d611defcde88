/** Makes names from outside safe to give to a file. */

/** In bytes; the same on all systems' file systems. */
export const LONGEST_NAME = 255
const DEVICES = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i

/** The last part of a name from outside, made a valid file name for this system. */
export function plainFileName(given: string, isWindows: boolean): string {
  let name = given.split(/[\\/]/).at(-1)!.replaceAll('\0', '')
  if (isWindows) {
    // eslint-disable-next-line no-control-regex
    name = name.replace(/[<>:"|?*\x01-\x1F]/g, '_').replace(/(?<![. ])[. ]+$/, '')
    if (DEVICES.test(name)) name = `_${name}`
  }
  if (!name || name === '.' || name === '..') return 'file'
  const ending = name.match(/(?<=.)\.[^.]{0,31}$/s)?.[0] ?? ''
  // A character takes at most two UTF-16 units.
  const stem = [...name.slice(0, name.length - ending.length).slice(0, 2 * LONGEST_NAME)]
  while (new TextEncoder().encode(stem.join('') + ending).length > LONGEST_NAME) stem.pop()
  return stem.join('') + ending
}
