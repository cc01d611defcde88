/*
 * Runs recordings in a live editor and checks the note, the messages and the microphone
 * afterwards. Most tests begin with `record`, which loads a note, starts the recorder and returns
 * once its clock has left zero. From there they press the block's own buttons through `click` or
 * dispatch editor events, and poll for the outcome, since a recording is ended and stored
 * asynchronously. The patched `getUserMedia` gathers the tracks that were handed out, and the hook
 * after each test relies on that list.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import {
  compose,
  content,
  fire,
  frame,
  load,
  messages,
  openEditor,
  page,
  paste,
  pause,
  press,
  run,
  type,
} from './open-editor'

/** Keeps every track that the page was given, and lets a test refuse the microphone. */
const WATCH_MICROPHONE = `{
  const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
  globalThis.tracks = []
  navigator.mediaDevices.getUserMedia = async (wanted) => {
    if (globalThis.refusal) throw new DOMException('no', refusal)
    const stream = await ask(wanted)
    tracks.push(...stream.getTracks())
    return stream
  }
}`

// The patch has to be in place before the page's own scripts run, so that no caller gets hold of
// the original function first.
openEditor({ fakeFiles: true, prepare: (page) => page.evaluateOnNewDocument(WATCH_MICROPHONE) })

beforeEach(() => page.evaluate(`files.reset(), globalThis.refusal = ''`))
// However a recording ended, its microphone must go off. The tracks are polled because they may
// stop slightly after a test's last expectation; the editor's flag is read once, so it must be
// down by then.
afterEach(async () => {
  await expect.poll(() => page.evaluate(`tracks.some(({ readyState }) => readyState === 'live')`)).toBe(false)
  expect(await isRecording()).toBe(false)
})

const isRecording = () => page.evaluate('editor.metaDataAudioMedia.recording')
const textOf = (selector: string) => frame.evaluate(`document.querySelector('${selector}')?.textContent`)
const hasBlock = async () => Boolean(await frame.$('.plugin-audio'))

async function click(button: string) {
  await frame.locator(`body > .plugin-audio .plugin-audio-btn__${button}`).click()
  await pause()
}

/**
 * Waits for the flag first and for the clock second, so a test that ends the recording at once
 * still has some sound to store.
 */
async function record(note = '<p>a^</p><p>z</p>') {
  await load(note)
  await run('InsertQnoteAudio')
  await expect.poll(isRecording).toBe(true)
  await expect.poll(() => textOf('.recording-time')).not.toBe('00:00:00')
}

/** Longer than a busy computer's clock may lag behind the sound. */
const PAUSED_MS = 4000

test('a recording is paused, continued, stored, played, sought and renamed', async () => {
  await record()
  await click('stop')
  await pause(PAUSED_MS)
  await click('continue')
  await pause(1000)
  await click('stop')
  // Read while paused, so the clock stands still. Only the last two digits are taken, which is
  // enough below one minute.
  const shownSeconds = Number(String(await textOf('.recording-time')).slice(-2))
  await click('end')
  await expect
    .poll(content)
    .toMatch(
      /<qnote-audio name="录音1" filename="RECD_[^".]+" type="" createdate="\d{13}" rinfo="" duration="\d+" index="1">/,
    )
  const duration = Number(/duration="(\d+)"/.exec(await content())![1])
  expect(duration).toBeGreaterThan(1000)
  // Proves that the pause is not counted. With 3 seconds shown the limit is 7000 ms; a duration
  // that included the 4000 ms pause would reach it.
  expect(duration).toBeLessThan(shownSeconds * 1000 + PAUSED_MS)

  const player = `document.querySelector('body > .plugin-audio audio')`
  await click('play')
  await frame.waitForFunction(`${player}?.currentTime > 0`)
  await click('audio-pause')
  await frame.click('.progress input')
  // The click lands in the middle of the slider, so playback must jump to half of the duration,
  // give or take 0.05.
  expect(await frame.evaluate(`${player}.currentTime / ${player}.duration`)).toBeCloseTo(0.5, 1)
  await click('audio-play')
  await frame.waitForSelector('body > .plugin-audio .ordinary')

  // The first name has twelve characters and is cut to ten. The second round presses Backspace
  // instead of typing, and confirming that must keep the name from the first round, so both expect
  // the same.
  for (const name of ['一二三四五六七八九十十一', '']) {
    await frame.click('h1.audio-ready__name')
    await frame.waitForSelector('h1.edit')
    await (name ? type(name) : press('Backspace'))
    await press('Enter')
    expect(await content()).toContain('name="一二三四五六七八九十"')
  }
})

test('a second recording ends the first, takes the next number, and is saved when the note is left', async () => {
  // The name "undefined" is saved again as a bare 录音, but its index still counts: the new
  // recordings get 3 + 1 = 4 and then 5.
  await record('<qnote-audio name="undefined" index="3"></qnote-audio><p>^</p>')
  await run('InsertQnoteAudio')
  await expect.poll(content).toContain('录音4')
  await expect.poll(() => textOf('.recording-time')).toBe('00:00:01')
  await fire('endRecordingAudio')
  await expect.poll(messages).toEqual(['录音已保存'])
  expect((await content()).match(/name="录音\d*"/g)).toEqual(['name="录音"', 'name="录音4"', 'name="录音5"'])
})

test('a pasted recording gets the next number and a file of its own', async () => {
  await record()
  await click('end')
  await expect.poll(content).toContain('<qnote-audio ')
  await frame.click('.audio-icon')
  await press('Control+c')
  await expect.poll(messages).toEqual(['复制成功'])
  await frame.click('body > p:last-of-type')
  await press('Control+v')
  // The group captures the first file name without its closing quote, and the lookahead refuses a
  // second one that starts the same way. Backtracking to a shorter capture cannot help, as that
  // would match the second name even sooner.
  await expect.poll(content).toMatch(/name="录音1" (filename="[^"]+").*name="录音2" (?!\1)/)
})

test('the time limit ends a recording', async () => {
  // The limit must leave `record` enough time to see the clock move. It is unset at the end so
  // that it does not cut off later recordings.
  await page.evaluate(() => editor.options.set('qnote_record_limit_time', 1500))
  await record()
  await expect.poll(messages).toEqual(['录音已保存'])
  await page.evaluate(() => editor.options.unset('qnote_record_limit_time'))
})

test.each([
  ['NotAllowedError', '请确认麦克风访问权限是否开启'],
  ['NotFoundError', '无可用麦克风'],
  ['NotReadableError', '录音失败，no'],
])('a microphone that answers %s leaves no block', async (refusal, message) => {
  // `record` is of no use here, because it waits for a recording that never starts.
  await load('<p>^</p>')
  await page.evaluate(`refusal = '${refusal}'`)
  await run('InsertQnoteAudio')
  await expect.poll(messages).toEqual([message])
  expect(await hasBlock()).toBe(false)
})

test('an unplugged microphone pauses the recording, which goes on with another', async () => {
  await record()
  // Calling `stop` on a track fires no "ended" event by itself, so the event that an unplugged
  // device would cause is dispatched by hand.
  await page.evaluate(`tracks.at(-1).stop(), tracks.at(-1).dispatchEvent(new Event('ended'))`)
  await click('continue')
  await frame.waitForSelector('.status-recording.recording')
  // A stopped track never becomes live again, so a live last track means that a new one was
  // requested.
  expect(await page.evaluate('tracks.at(-1).readyState')).toBe('live')
  await click('end')
  await expect.poll(content).toContain('<qnote-audio ')
})

test.each([
  ['an undo', () => press('Control+z')],
  ['another note', () => load('<p>a</p><p>z</p>')],
])('%s takes a running recording away', async (_name, interrupt) => {
  await record()
  await interrupt()
  expect([await hasBlock(), await content(), await messages()]).toEqual([false, '<p>a</p><p>z</p>', ['录音添加失败']])
})

test('a paused recording whose block goes is told of, and its microphone goes off', async () => {
  await record()
  await click('stop')
  // Removes the block directly in the document, without a command or a key; `nodeChanged` then
  // gives the plug-in its occasion to notice.
  await page.evaluate(`editor.dom.remove(editor.dom.select('.plugin-audio')), editor.nodeChanged()`)
  await expect.poll(messages).toEqual(['录音添加失败'])
})

test('a recording whose note is replaced while it ends is told of', async () => {
  await record()
  // Both calls share one evaluation, so the new note is loaded before any asynchronous part of the
  // ending can finish.
  await page.evaluate(() => {
    editor.dispatch('cancelRecordingAudio')
    probe.load('<p>newer</p>')
  })
  await expect.poll(messages).toEqual(['录音添加失败'])
})

test.each<[string, () => Promise<unknown>, string[]?]>([
  ['Backspace', () => press('Backspace')],
  ['typing', () => type('x')],
  ['a cut', () => press('Control+x')],
  ['a paste', () => paste({ text: 'x' })],
  ['an input method', () => compose('你'), []],
])('%s over a selection leaves a running recording alone', async (_name, edit, told = ['录音未完成，无法删除']) => {
  await record()
  await press('Control+a')
  await edit()
  expect([await hasBlock(), await messages()]).toEqual([true, told])
  // Despite its name, this event ends the recording and keeps it: the stored element appears in
  // the content.
  await fire('cancelRecordingAudio')
  await expect.poll(content).toContain('<qnote-audio ')
})

test('Delete at the end of the line above leaves a running recording alone', async () => {
  await record()
  await frame.click('body > p')
  await press('End', 'Delete')
  expect([await hasBlock(), await messages()]).toEqual([true, ['录音未完成，无法删除']])
  await fire('cancelRecordingAudio')
  await expect.poll(content).toContain('<qnote-audio ')
})

test('an undo of what was typed during a recording keeps the recording', async () => {
  await record()
  await frame.click('body > p:last-of-type')
  await press('End', 'Enter')
  await type('one')
  await press('Enter')
  await click('end')
  await expect.poll(content).toContain('<qnote-audio ')
  await pause(350)
  await press('Control+z', 'Control+z')
  await pause(50)
  // A duration of at least two digits, not starting with zero, shows that the undo did not bring
  // back the block as it was while still recording.
  expect(await content()).toMatch(/<qnote-audio name="录音1" .*duration="[1-9]\d+"/)
  expect(await frame.$('.status-recording')).toBeNull()
  expect(await messages()).toEqual([])
})

test('a recorder that fails to stop is told of', async () => {
  await record()
  // The trailing 0 gives the expression a plain value to return instead of a function. The
  // replacement lasts as long as the page, so tests that need a working recorder belong above this
  // one.
  await page.evaluate(`AudioContext.prototype.suspend = () => Promise.reject(new Error('stuck')), 0`)
  await click('end')
  await expect.poll(messages).toEqual(['录音失败，stuck'])
  expect(await hasBlock()).toBe(false)
})
