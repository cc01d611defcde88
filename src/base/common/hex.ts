/** Two lower-case hexadecimal digits for each byte. */
export const toHex = (bytes: Iterable<number>) =>
  Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
