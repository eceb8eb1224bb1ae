/** Joins two paths, or an address and a path, with one slash where neither or both have it. */
export function concatenatePaths(leftPath: string, rightPath: string): string {
  if (!leftPath) {
    return rightPath;
  }
  if (!rightPath) {
    return leftPath;
  }
  const left = leftPath.endsWith('/');
  const right = rightPath.startsWith('/');
  if (left && right) {
    return leftPath + rightPath.slice(1);
  }
  return left || right ? leftPath + rightPath : `${leftPath}/${rightPath}`;
}

/** An empty text stays empty. */
export function addEndingSlash(text: string | undefined): string {
  return !text || text.endsWith('/') ? (text ?? '') : `${text}/`;
}

/** Removes one slash only. */
export function removeEndingSlash(text: string | undefined): string {
  return text?.endsWith('/') ? text.slice(0, -1) : (text ?? '');
}
