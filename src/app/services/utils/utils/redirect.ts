import { CoreWS } from '@/singletons/companions';

/** Whether loading the address passes through a redirect; false when that can't be told. */
export async function checkRedirect(url: string): Promise<boolean> {
  try {
    const response = await fetch(url, {
      redirect: 'follow',
      signal: AbortSignal.timeout(CoreWS.instance.getRequestTimeout()),
    });
    void response.body?.cancel();
    return response.redirected;
  } catch {
    return false;
  }
}
