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
