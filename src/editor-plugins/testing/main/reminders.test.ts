/*
 * Checks in a live editor how a line with a reminder answers to keys and to its remove icon, by
 * loading such a line and reading back the document and the saved content.
 */
import { expect, test } from 'vitest'
import { content, frame, heard, load, openEditor, press } from './open-editor'
import { clickOn } from './styles'

openEditor({ options: { plugins: ['remind'] }, events: ['timeRemindDelete'] })

const withReminder = (text: string) =>
  `<p data-time="1" data-notice-type="2">${text}<span class="remind-time-container" contenteditable="false">` +
  '<span class="remind-time">12:00</span><span class="time-remove-icon">×</span></span></p>'

test('lines are never split, and an emptied one loses first its reminder and then itself', async () => {
  await load(`<p>a^</p>${withReminder('b')}`, '')
  await press('Enter', 'ArrowDown', 'Backspace')
  // Enter added no line, and the first Backspace took only the "b" and its reminder. The second
  // takes the line, so "x" lands behind "a".
  expect(await frame.$$('p')).toHaveLength(2)
  expect(await frame.$('[data-time], .remind-time')).toBeNull()
  await press('Backspace', 'x')
  expect(await content()).toBe('<p data-text-value="ax">ax</p>')
})

test('the remove icon takes the reminder and leaves the text', async () => {
  await load(withReminder('b'), '')
  await frame.hover('.remind-time')
  await clickOn('.time-remove-icon')
  expect(await content()).toBe('<p>b</p>')
  expect(await heard('timeRemindDelete')).toHaveLength(1)
})
