export interface PictureSize {
  width: number;
  height: number;
}

/** The picture's own size, once it is there; nothing when it can't be loaded. */
export async function sizeOfPicture(picture: HTMLImageElement | null): Promise<PictureSize | undefined> {
  if (!picture) {
    // A text leaves out what the site doesn't give away.
    return undefined;
  }
  if (!picture.complete) {
    await new Promise((resolve) => {
      picture.addEventListener('load', resolve, { once: true });
      picture.addEventListener('error', resolve, { once: true });
    });
  }
  const { naturalWidth: width, naturalHeight: height } = picture;
  return width && height ? { width, height } : undefined;
}

/** From now on, the styles of the area measure in pixels of the picture. */
export function measureByPicture(area: HTMLElement, { width, height }: PictureSize): void {
  area.style.setProperty('--core-question-width', String(width));
  area.style.setProperty('--core-question-height', String(height));
}
