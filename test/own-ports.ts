/** Gives each test worker a set of ports of its own, so that programs run side by side. Runs before each file in `test/`. */

/** Wider than the longest run of neighbouring ports, and no divisor of the 100 between two USB devices. */
const STEP = 30

process.env.TOLVANE_PORT_OFFSET = String(STEP * Number(process.env.VITEST_POOL_ID))
