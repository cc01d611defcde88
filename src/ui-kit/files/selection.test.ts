/*
 * Checks selection by click, by rubber band and by arrow key on a small grid that is rebuilt
 * before each test. The helpers click an item with chosen modifiers and read the selection back
 * from the manager as a string of keys.
 */
import { beforeEach, expect, test } from 'vitest'
import { PositionManger } from './position-manger'
import { compareIndex, isInSelectArea, neighbourOf, selectByClick, selectOnly, selectWhere } from './selection'

/** Ten items in rows of four, each 100 by 100 pixels. */
let manager: PositionManger

beforeEach(() => {
  manager = new PositionManger()
  for (let index = 0; index < 10; index++) {
    // Item 9 shows the same file as item 0; every other item has its own.
    manager.setPositionList(String(index), {
      positionInfo: {
        offsetLeft: (index % 4) * 100,
        offsetTop: Math.floor(index / 4) * 100,
        offsetWidth: 100,
        offsetHeight: 100,
        isSelected: false,
      },
      fileItem: { filePath: `/photos/${index === 9 ? 0 : index}.jpg` },
    })
  }
})

/**
 * Keys come in the order in which the items were added, not in which they were clicked.
 */
const selected = () => [...manager.getDragFiles().keys()].join(' ')
const click = (key: string, modifiers = {}) =>
  selectByClick(manager, key, { shiftKey: false, ctrlKey: false, metaKey: false, ...modifiers })
const shift = { shiftKey: true }
const ctrl = { ctrlKey: true }

test('a click selects one item, Ctrl or Cmd adds and takes away', () => {
  click('3')
  click('5')
  click('7', ctrl)
  expect(selected()).toBe('5 7')
  click('5', { metaKey: true })
  expect(selected()).toBe('7')
})

test('Shift selects from the first item, or stretches what is selected', () => {
  click('2', shift)
  expect(selected()).toBe('0 1 2')
  click('3')
  click('7', ctrl)
  // With 3 and 7 selected, the range runs from 3 to the clicked 5, and 7 drops out.
  click('5', shift)
  expect(selected()).toBe('3 4 5')
  click('7', shift)
  click('1', shift)
  expect(selected()).toBe('1 2 3 4 5 6 7')
})

test('two items that show the same file stay selected together', () => {
  selectOnly(manager, '0')
  click('9')
  expect(selected()).toBe('0 9')
})

test('the rubber band takes what it overlaps, not what it only touches', () => {
  // The band spans 150 to 300 across and 100 to 150 down, so it only touches item 7 at 300 and the
  // first row at 100.
  const band = { left: 150, top: 100, width: 150, height: 50 }
  selectWhere(manager, ({ positionInfo }) => isInSelectArea(positionInfo, band))
  expect(selected()).toBe('5 6')
  expect(isInSelectArea(undefined, band)).toBe(false)
})

test.each([
  ['2,5', '2,4', 1],
  ['2,5', '2,10', -1],
  ['2', '2,10', 0],
  ['2,0', '2', 1],
  ['x', '0', -1],
])('%s beside %s is %i', (a, b, order) => {
  // Parts compare as numbers: 5 comes before 10, though as text it would follow it.
  expect(compareIndex(a.split(','), b.split(','))).toBe(order)
})

test.each([
  [undefined, 'ArrowDown', '0'],
  ['5', 'ArrowRight', '6'],
  ['5', 'ArrowUp', '1'],
  ['7', 'ArrowDown', '9'],
  ['9', 'ArrowDown', undefined],
])('from item %s %s leads to %s', (from, arrow, to) => {
  // Below item 7 the last row has a gap, so the last item is expected instead.
  expect(neighbourOf(manager, from, arrow, false)).toBe(to)
})
