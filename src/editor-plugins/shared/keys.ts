/** Tests of key presses that several plug-ins make. */

export const isDeleteKey = ({ key }: Pick<KeyboardEvent, 'key'>) => key === 'Backspace' || key === 'Delete'
