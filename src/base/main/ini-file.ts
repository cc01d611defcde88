/** Reads and changes the small settings files that the program shares with others: sections, keys and text values. */
import { readFile, writeFile } from 'node:fs/promises'

export type IniSections = Record<string, Record<string, string>>

export function parseIni(text: string): IniSections {
  const sections: IniSections = Object.create(null)
  let section: Record<string, string> = (sections[''] = Object.create(null))
  for (const raw of text.replace(/^\uFEFF/, '').split(/\r?\n/)) {
    const line = raw.trim()
    if (!line || line.startsWith(';') || line.startsWith('#')) continue
    const name = /^\[(.*)\]$/.exec(line)?.[1]
    if (name !== undefined) {
      section = sections[name] ??= Object.create(null)
      continue
    }
    const equals = line.indexOf('=')
    const [key, value] = equals === -1 ? [line, ''] : [line.slice(0, equals), line.slice(equals + 1)]
    section[key.trim()] = value.trim().replace(/^"(.*)"$/, '$1')
  }
  return sections
}

/** Fails when the file is missing or unreadable. */
export const readIni = async (path: string): Promise<IniSections> => parseIni(await readFile(path, 'utf8'))

/** Sets one value and leaves the file's other lines as they are. */
export async function writeIniValue(path: string, section: string, key: string, value: string) {
  const lines = (await readFile(path, 'utf8').catch(() => '')).split(/\r?\n/)
  const start = lines.findIndex((line) => line.trim() === `[${section}]`)
  const entry = `${key}=${value}`
  if (start === -1) {
    const before = lines.filter((line, at) => line || at < lines.length - 1)
    await writeFile(path, [...before, `[${section}]`, entry, ''].join('\n'))
    return
  }
  const length = lines.slice(start + 1).findIndex((line) => line.trim().startsWith('['))
  const end = length === -1 ? lines.length : start + 1 + length
  const at = lines.findIndex((line, index) => index > start && index < end && line.split('=')[0]?.trim() === key)
  if (at === -1) lines.splice(start + 1, 0, entry)
  else lines[at] = entry
  await writeFile(path, lines.join('\n'))
}
