/**
 * The catalogue of analytics events: what a feature can report, each with its id. An id is made of the module, and either
 * an event number or a page, an element on it and an action: 7 shown, 10 clicked, 12 done, 13 dragged, 14 closed, 39
 * failed. Members named `WEB_` are for the build for browsers.
 */
export * from './events/album'
export * from './events/calendar'
export * from './events/common'
export * from './events/connection'
export * from './events/note'
