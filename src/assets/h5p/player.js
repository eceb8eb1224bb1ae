// Plays an H5P package with the kit beside it, on the host of packages. The app writes the page around it, answers for
// the package's files, and listens at the other end of the port: src/app/features/h5pactivity/components/h5p-iframe.
//
// Like the kit that it drives, this file may be used under the GNU General Public License, version 3.

const app = parent.connectToApp();
const folder = new URL('.', location.href).href.slice(0, -1);
const kit = `${folder}/~app/assets/h5p/kit`;
const container = document.getElementById('content');

/** Verbs after which an attempt, or one of its questions, is over. */
const ENDS = /\/(answered|completed)$/;

async function play() {
  const options = JSON.parse(document.getElementById('options').textContent);
  await new H5PStandalone.H5P(container, {
    ...options,
    h5pJsonPath: folder,
    frameJs: `${kit}/frame.bundle.js`,
    frameCss: `${kit}/styles/h5p.css`,
    // This page is the frame already.
    embedType: 'div',
    // False keeps it from beginning, whatever the name says.
    preventH5PInit: false,
  });
  // Not before the kit has prepared itself: content with a licence would fail for want of the licence's name.
  await new Promise((resolve) => H5P.jQuery(resolve));
  H5P.externalDispatcher.on('xAPI', ({ data }) => reportAttempt(data.statement));
  H5P.init();
}

/** Once the whole content has a result: its questions tell theirs one by one before. */
function reportAttempt(statement) {
  const isPart = !!statement.context?.contextActivities?.parent?.[0]?.id;
  if (statement.result && ENDS.test(statement.verb?.id) && !isPart) {
    const whole = H5P.instances[0]?.getXAPIData?.();
    app.postMessage({ statements: JSON.stringify(whole ? statementsOf(whole) : [statement]) });
  }
}

function statementsOf({ statement, children = [] }) {
  return [statement, ...children.flatMap(statementsOf)];
}

new ResizeObserver(() => {
  if (!document.fullscreenElement) {
    app.postMessage({ height: container.scrollHeight });
  }
}).observe(container);

play().catch((error) => app.postMessage({ failed: String(error) }));
