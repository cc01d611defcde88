/** The arithmetic of moving a run of rows or columns. A target is a gap in the list before the move: 0 to its length. */

/** The first and the last index of the run. */
export type IndexRange = [first: number, last: number]

/** Whether the target lies inside the run or at one of its ends, so that nothing would move. */
export const isWithinNumbers = (first: number, last: number, target: number) => target >= first && target <= last + 1

/** The index of the run's first item after the move. */
export function landingOf([first, last]: IndexRange, target: number): number {
  if (isWithinNumbers(first, last, target)) return first
  return target > last ? target - (last - first + 1) : target
}

export function swapIndex<T>(list: T[], range: IndexRange, target: number): T[] {
  const run = list.slice(range[0], range[1] + 1)
  return list.toSpliced(range[0], run.length).toSpliced(landingOf(range, target), 0, ...run)
}
