// Runs inside every frame, where the app can't reach: hands the answer of a site's reCAPTCHA page to the app.
(() => {
  if (window === window.top || !location.pathname.endsWith('/webservice/recaptcha.php')) {
    return;
  }

  const tell = (message) => window.top.postMessage({ environment: 'radudiduz', context: 'recaptcha', ...message }, '*');

  window.recaptchacallback = (value) => tell({ action: 'callback', value });
  window.recaptchaexpiredcallback = () => tell({ action: 'expired' });
})();
