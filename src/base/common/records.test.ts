/*
 * Checks the order and choice of merged records, and the naming of kinds.
 */
import { expect, test } from 'vitest'
import { isType, uniqueByGuidWithNew } from './records'

test('the newer record of a guid stands in the first one place', () => {
  const records = [
    { guid: 'b', usn: 1 },
    { guid: 'a', usn: 1 },
    { guid: 'b', usn: 2 },
    { guid: '-1', usn: 3 },
  ]
  // An object's keys keep their first position when overwritten; '-1' is no integer index, so it
  // isn't moved to the front.
  expect(uniqueByGuidWithNew(records)).toEqual([records[2], records[1], records[3]])
})

test('kinds are named in lower case', () => {
  expect([isType([], 'array'), isType([], 'Array'), isType(null, 'null'), isType(undefined, 'undefined')]).toEqual([
    true,
    false,
    true,
    true,
  ])
})
