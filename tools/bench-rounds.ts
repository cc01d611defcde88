/** For benches that compare: a computer has slow spells, which must hit all sides alike. */

export const medianOf = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

/** In milliseconds. */
export async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** Measures the sides in turn, round after round. Returns each side's results. */
export async function inTurns<Side extends string, Result>(
  rounds: number,
  sides: Record<Side, () => Promise<Result>>,
): Promise<Record<Side, Result[]>> {
  const results = {} as Record<Side, Result[]>
  for (let round = 0; round < rounds; round++) {
    for (const side in sides) (results[side] ??= []).push(await sides[side]())
  }
  return results
}
