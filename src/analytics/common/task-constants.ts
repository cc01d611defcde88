/** How this program is known to the analytics service, and the pace at which its report queue is emptied. */
export const PC_TASK_ID = 'W832'
/** The module of the catalogue's `WEB_` events. No client is set up with it. @public */
export const WEB_TASK_ID = 'W687'

/** Rows in one page of the report queue. */
export const BATCH_SIZE = 100
export const BATCH_LOOP_TIME = 120_000
