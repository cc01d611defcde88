/** Finds the blocks that two versions of a note share. */

/** The longest common subsequence, as pairs of an index in `a` and one in `b`. */
export function commonBlocks(a: string[], b: string[]): [number, number][] {
  // Mostly little differs, and comparing all blocks of a long note with each other takes long.
  const shorter = Math.min(a.length, b.length)
  let [start, end] = [0, 0]
  while (start < shorter && a[start] === b[start]) start++
  while (end < shorter - start && a.at(-1 - end) === b.at(-1 - end)) end++
  const between = commonBetween(a.slice(start, a.length - end), b.slice(start, b.length - end))
  return [
    ...Array.from({ length: start }, (_, at): [number, number] => [at, at]),
    ...between.map(([i, j]): [number, number] => [start + i, start + j]),
    ...Array.from({ length: end }, (_, at): [number, number] => [a.length - end + at, b.length - end + at]),
  ]
}

/** Mostly few blocks were added or removed, so at first only those are compared whose indexes differ by up to `reach`. */
function commonBetween(a: string[], b: string[], reach = 4): [number, number][] {
  const lengths = Array.from({ length: a.length + 1 }, () => new Uint16Array(2 * reach + 3))
  const column = (i: number, j: number) => j - i + reach + 1
  // The length of that sequence for the two lists from these indexes on.
  const lengthFrom = (i: number, j: number) => lengths[i]![column(i, j)]!
  for (let i = a.length - 1; i >= 0; i--) {
    for (let j = Math.min(b.length - 1, i + reach); j >= Math.max(0, i - reach); j--) {
      lengths[i]![column(i, j)] =
        a[i] === b[j] ? lengthFrom(i + 1, j + 1) + 1 : Math.max(lengthFrom(i + 1, j), lengthFrom(i, j + 1))
    }
  }
  // With more blocks that have no partner, others may lie further apart.
  if (Math.max(a.length, b.length) - lengthFrom(0, 0) > reach) return commonBetween(a, b, reach * 4)
  const pairs: [number, number][] = []
  for (let i = 0, j = 0; i < a.length && j < b.length;) {
    if (a[i] === b[j]) pairs.push([i++, j++])
    else if (lengthFrom(i + 1, j) >= lengthFrom(i, j + 1)) i++
    else j++
  }
  return pairs
}
