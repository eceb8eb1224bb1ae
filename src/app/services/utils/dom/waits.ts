const TRY_EVERY_MS = 100;
const MAX_TRIES = 100;

/** Waits up to ten seconds for an element to appear. Rejects without a reason if it never does. */
export function waitElementToExist<Found extends Element>(find: () => Found | null | undefined): Promise<Found> {
  return new Promise((resolve, reject) => {
    let tries = MAX_TRIES;
    const interval = setInterval(() => {
      const element = find();
      tries--;
      if (element) {
        clearInterval(interval);
        resolve(element);
      } else if (tries <= 0) {
        clearInterval(interval);
        reject();
      }
    }, TRY_EVERY_MS);
  });
}

/** Waits until every image inside has loaded or failed. Tells whether there was anything to wait for. */
export async function waitForImages(element: Element): Promise<boolean> {
  const pending = Array.from(element.querySelectorAll('img')).filter((image) => !image.complete);
  await Promise.all(pending.map(imageSettled));
  return pending.length > 0;
}

function imageSettled(image: HTMLImageElement): Promise<void> {
  return new Promise((resolve) => {
    const settle = (): void => {
      image.removeEventListener('load', settle);
      image.removeEventListener('error', settle);
      resolve();
    };
    image.addEventListener('load', settle);
    image.addEventListener('error', settle);
  });
}
