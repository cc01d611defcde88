/*
 * Types into the five date fields one at a time and checks what text is left, whether the date is
 * set and whether the field is selected. The starting moment, 15 November 2023, matters: its month
 * has 30 days and its year no 29 February. The last test reads the five texts back into a moment.
 */
import { expect, test } from 'vitest'
import type { FieldName } from './date-names'
import { dateObjectFormat, readKeystroke, readMoment, tooEarly, tooLate } from './typed-fields'

const picked = new Date(2023, 10, 15, 9, 5)

/**
 * The typed text is spread last, so it wins over the picked date and over `others`.
 */
const type = (field: FieldName, text: string, others = {}) =>
  readKeystroke(field, { ...dateObjectFormat(picked), ...others, [field]: text }, picked)

test.each<[FieldName, string, string, object?]>([
  ['month', '13', '3'],
  ['month', '20', '11'],
  ['date', '31', '1'],
  ['date', '30', '15', { month: '2' }],
  ['date', '29', '9', { month: '2' }],
  ['date', '29', '29', { month: '2', year: '2024' }],
  ['hour', '25', '5'],
  ['minute', '60', '0'],
])('%s %s becomes %s', (field, typed, text, others) => {
  // A number out of range leaves its last digit if that is valid, as 13 leaves 3; otherwise the
  // picked value returns, as 20 gives 11.
  expect(type(field, typed, others)).toEqual({ text, setsDate: true, selects: text.length === 2 })
})

test.each<[FieldName, string, string]>([
  ['year', '202x', '2023'],
  ['hour', '1 ', '09'],
])('other characters than digits restore the %s field', (field, typed, text) => {
  expect(type(field, typed)).toEqual({ text, setsDate: false, selects: true })
})

test('a year counts once it has four digits, and only one that is offered', () => {
  expect(type('year', '202')).toMatchObject({ text: '202', setsDate: false })
  expect(type('year', '2024')).toMatchObject({ text: '2024', setsDate: true, selects: true })
  expect(type('year', '2100')).toMatchObject({ text: '2023', refusal: tooLate() })
  expect(type('year', '1900')).toMatchObject({ text: '2023', refusal: tooEarly() })
})

test.each([
  [{}, picked],
  [{ month: '2', date: '29' }, undefined],
  [{ month: '0' }, undefined],
  [{ year: '20' }, undefined],
  [{ minute: '' }, undefined],
  [{ hour: '0', minute: '0' }, new Date(2023, 10, 15)],
])('the five fields with %j', (others, moment) => {
  // A zero hour or minute is a real value and gives midnight, whereas an empty field gives no
  // moment.
  expect(readMoment({ ...dateObjectFormat(picked), ...others })).toEqual(moment)
})
