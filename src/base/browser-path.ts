/** What pages need of Node's `path`. The build also gives it to the table of MIME types, which imports that module. */
export const extname = (path: string) => /[^\\/](\.[^.\\/]*)$/.exec(path)?.[1] ?? ''
