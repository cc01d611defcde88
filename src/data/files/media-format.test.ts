/*
 * Feeds file beginnings to `mediaExtension` and checks the extension for the kind asked for, which
 * depends on the content alone.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { mediaExtension, type MediaKind } from './media-format'

const clip = readFileSync('test/fixtures/red-then-blue.mp4')
const bytes = (hex: string) => Buffer.from(hex.replaceAll(' ', ''), 'hex')

// A row without a fourth entry expects undefined: its bytes match no format, or one that lacks
// this kind, as when the MP4 clip is asked for as a picture. FF FB, by contrast, fits the MP3
// pattern and not the AAC one before it.
test.each<[string, BlobPart, MediaKind, string?]>([
  ['a video', clip, 'video', 'mp4'],
  ['a video that is to be a picture', clip, 'image'],
  ['a song without a picture on it', bytes('FFFB9064 0000'), 'audio', 'mp3'],
  ['a Windows recording', bytes('3026B2758E66CF11'), 'audio', 'wma'],
  ['a Matroska video', bytes('1A45DFA3 01000000'), 'video', 'mkv'],
  ['a drawing with a comment', '<!-- <p> -->\n<svg xmlns="http://www.w3.org/2000/svg"/>', 'image', 'svg'],
  ['a drawing with entities', '<?xml version="1.0"?><!DOCTYPE svg [<!ENTITY a "b">]>\n<svg>&a;</svg>', 'image', 'svg'],
  ["a web site's icon", bytes('00000100 01001010 00000100 2000'), 'image', 'ico'],
  ['a page that holds a drawing', '<html><svg></svg></html>', 'image'],
  ['a program', 'MZ\u0090', 'image'],
  ['an empty file', '', 'image'],
])('%s', async (_name, content, kind, extension) => {
  expect(await mediaExtension(new Blob([content]), kind)).toBe(extension)
})
