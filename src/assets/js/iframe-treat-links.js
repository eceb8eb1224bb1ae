// Runs inside every frame, where the app can't reach: tells the app about windows and links that leave the frame.
(() => {
  if (window === window.top) {
    return;
  }

  const tell = (message) => window.top.postMessage({ environment: 'radudiduz', context: 'iframe', ...message }, '*');

  window.open = (url, name = '') => {
    // The app doesn't know this page's address.
    tell({ action: 'window_open', url: new URL(url, document.baseURI).href, name });
    return null;
  };

  // The last listener of all: what the page itself has handled is left to it.
  window.addEventListener('click', (event) => {
    const link = event.defaultPrevented ? null : event.target.closest?.('a[href]');
    if (link && ['_blank', '_parent', '_top', '_system'].includes(link.target)) {
      event.preventDefault();
      tell({ action: 'link_clicked', link: { href: link.href, target: link.target } });
    }
  });
})();
