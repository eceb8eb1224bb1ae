import { decodeHTML } from '@/singletons/escape';
import { CoreUrl } from '@/singletons/url';
import { addParamsToUrl } from './params';
import { EXTERNAL_SERVICES } from './settings';

// The last place where any of these stands counts.
const videoId = /^[\s\S]*(?:youtu\.be\/|v\/|u\/\w\/|embed\/|watch\?v=|&v=)([^#&?]*)/;

/** The address that plays a video inside a page, for the address of its own page. */
export function getYoutubeEmbedUrl(url: string | undefined): string | undefined {
  if (!url) {
    return undefined;
  }
  const videoUrl = decodeHTML(url);
  const id = videoId.exec(videoUrl)?.[1];
  if (id?.length !== 11 || !isOfVideoService(videoUrl)) {
    return undefined;
  }
  const list = /[?&]list=([^#&?]+)/.exec(videoUrl)?.[1];
  return addParamsToUrl(`${EXTERNAL_SERVICES.videoEmbed}/embed/${id}`, { list, start: startOf(videoUrl) });
}

function isOfVideoService(url: string): boolean {
  const host = (CoreUrl.parse(url).domain ?? CoreUrl.parse(`//${url}`).domain ?? '').toLowerCase();
  return EXTERNAL_SERVICES.videoHosts.some((known) => host === known || host.endsWith(`.${known}`));
}

/** In seconds. People write "t=1h2m3s", "t=90" or "start=90". */
function startOf(url: string): number | undefined {
  const start = /[?&]start=(\d+)/.exec(url)?.[1];
  if (start) {
    return Number(start);
  }
  const time = /[?&]t=(?:(\d+)h)?(?:(\d+)m)?(?:(\d+)(?:s|(?=[&#?]|$)))?/.exec(url);
  if (!time) {
    return undefined;
  }
  const [hours, minutes, seconds] = time.slice(1).map((part) => Number(part ?? 0));
  return hours * 3600 + minutes * 60 + seconds;
}
