/** Presses a button of the alert that is open or about to open. */
export async function answerAlert(buttonText: string): Promise<void> {
  const button = await vi.waitUntil(
    () =>
      [...document.querySelectorAll<HTMLElement>('ion-alert:not(.overlay-hidden) .alert-button')].find((candidate) =>
        candidate.innerText.toLowerCase().includes(buttonText.toLowerCase()),
      ),
    { timeout: 10_000 },
  );
  button.click();
}

/** The next window of the browser in which a file is chosen gives this one. */
export function chooseFile(name: string, content = 'x'): void {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (this: HTMLInputElement) {
    const chosen = new DataTransfer();
    chosen.items.add(new File([content], name));
    this.files = chosen.files;
    this.dispatchEvent(new Event('change'));
  });
}
