import { CoreApp } from '@/singletons/companions';
import { Platform } from '@/singletons/platform';

/** Moves subtitles up, clear of the controls that cover the lower end of a video. */
export function placeSubtitles(video: HTMLVideoElement): void {
  video.textTracks.onaddtrack = ({ track }) => {
    if (!track) {
      return;
    }
    track.oncuechange = () => {
      if (!track.cues) {
        return;
      }
      const line = Platform.instance.is('tablet') || CoreApp.instance.isAndroid() ? 90 : 80;
      for (const cue of Array.from(track.cues) as VTTCue[]) {
        cue.snapToLines = false;
        cue.line = line;
        cue.size = 100;
      }
      track.oncuechange = null;
    };
  };
}
