/** Whether others on the way could read what is sent to an address. Nothing leaves the device for "localhost". */
export function isUnencrypted(url: string): boolean {
  return /^http:\/\/(?!(localhost|127(\.\d+){3}|\[::1\])([:/?#]|$))/i.test(url);
}
