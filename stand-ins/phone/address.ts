/**
 * Where the phone that runs by itself is reached. 127.0.0.1 is left to adb, which forwards a real phone to the same ports
 * there. macOS has no other address of that kind unless one is added.
 */
export const PHONE_HOST = process.platform === 'darwin' ? '127.0.0.1' : '127.0.0.2'
