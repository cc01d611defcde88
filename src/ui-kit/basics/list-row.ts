/** What the two row styles of a list, `v-list-item` and `v-list-item2`, have in common. */
export interface ListRowText {
  title?: string
  /** A second line, under the title. */
  desc?: string
  /** An explanatory line. */
  explain?: string
  /** A second explanatory line. */
  hopeExplaino?: string
  /** A text after the title that can be clicked. */
  linkTitle?: string
}

export interface ListRow extends ListRowText {
  /** Shows an arrow in place of the `suffix` slot. */
  arrow?: boolean
  /** The whole row is clickable, and looks it. */
  link?: boolean
}
