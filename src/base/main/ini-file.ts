/** Reads and changes the small settings files that the program shares with others: sections, keys and text values. */
import { readFile, writeFile } from 'node:fs/promises'
import { completeFile } from '@/platform/main/temporary-paths'
import { putAside } from './damaged-file'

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

/** Fails when the file is missing or unreadable. A damaged one is put aside. */
export async function readIni(path: string): Promise<IniSections> {
  const text = await readFile(path, 'utf8')
  // After a power loss during a write, the file may hold only NUL bytes.
  if (text.includes('\0')) {
    const damage = new Error('it holds bytes that no text has')
    putAside(path, damage)
    throw damage
  }
  return parseIni(text)
}

/** Sets one value and leaves the file's other lines as they are. */
export async function writeIniValue(path: string, section: string, key: string, value: string) {
  const text = await readFile(path, 'utf8').catch(() => '')
  const changed = withValue(text.split(/\r?\n/), section, key, value).join('\n')
  await completeFile(path, (temporary) => writeFile(temporary, changed))
}

function withValue(lines: string[], section: string, key: string, value: string): string[] {
  const start = lines.findIndex((line) => line.trim() === `[${section}]`)
  const entry = `${key}=${value}`
  if (start === -1) return [...lines.filter((line, at) => line || at < lines.length - 1), `[${section}]`, entry, '']
  const length = lines.slice(start + 1).findIndex((line) => line.trim().startsWith('['))
  const end = length === -1 ? lines.length : start + 1 + length
  const at = lines.findIndex((line, index) => index > start && index < end && line.split('=')[0]?.trim() === key)
  return at === -1 ? lines.toSpliced(start + 1, 0, entry) : lines.with(at, entry)
}
