/**
 * The kit's larger drawings, 60 x 60, named by their files: what an empty list shows. Their lines are drawn in once
 * when they appear (see `KitPicture`); the class "accent" marks the part that the picture is about.
 */
const files = import.meta.glob<string>('./*.svg', { query: '?raw', import: 'default', eager: true })

export function findPicture(name: string): string | undefined {
  return files[`./${name}.svg`]
}
