/** The addresses of services outside the site. */
export const EXTERNAL_SERVICES = {
  /** Root of the platform's documentation. */
  docs: 'https://docs.tavlin.example.org/',
  /** Host that shows a picture for an e-mail address. */
  avatars: 'gravatar.com',
  /** Shows a place on a map, where no app of the device does. */
  maps: 'https://maps.google.com/',
  /** Where embedded videos are played. */
  videoEmbed: 'https://www.youtube.com',
  /** Hosts of links to videos, their sub-domains included. */
  videoHosts: ['youtube.com', 'youtu.be', 'youtube-nocookie.com'],
  /** Its videos are played by a page of the site, which may show also those that are not public. */
  sitePlayerHost: 'player.vimeo.com',
};
