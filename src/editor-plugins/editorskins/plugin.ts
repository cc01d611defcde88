/** Holds the name for note backgrounds, which no editor offers yet. */
export default function editorskins() {
  console.log('editorskins')
}
