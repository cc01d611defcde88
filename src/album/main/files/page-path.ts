/**
 * Pages put the paths of files together from a folder and a row's path. The latter comes from the cloud, so a step back in
 * it may lead to a file that has nothing to do with the album.
 */
export function pathWithoutStepBack(path: string): string {
  if (path.split(/[\\/]/).includes('..')) throw new Error(`${path} leaves its folder`)
  return path
}
