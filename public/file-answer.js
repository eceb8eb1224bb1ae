// How a service worker answers with a file. Part of sw.js, and of the one that plays packages (content/sw.js).

/** Gives all of it, or the part that a player asks for. `moreHeaders`: what else to say about a file of a type. */
async function answerWithFile(request, file, moreHeaders = () => ({})) {
  const headers = {
    'accept-ranges': 'bytes',
    'content-type': await contentType(file),
    'x-content-type-options': 'nosniff',
  };
  Object.assign(headers, moreHeaders(headers['content-type']));

  const range = readRange(request.headers.get('range'), file.size);
  if (range === 'unsatisfiable') {
    return new Response(null, { status: 416, headers: { 'content-range': `bytes */${file.size}` } });
  }
  const body = range ? file.slice(range.start, range.end + 1, file.type) : file;
  headers['content-length'] = String(body.size);
  if (range) {
    headers['content-range'] = `bytes ${range.start}-${range.end}/${file.size}`;
  }

  return new Response(request.method === 'HEAD' ? null : body, { status: range ? 206 : 200, headers });
}

async function contentType(file) {
  const start = file.type.startsWith('text/') ? await file.slice(0, 65536).arrayBuffer() : new ArrayBuffer();
  return typeOfText(file.type, new Uint8Array(start)) || 'application/octet-stream';
}

/** Browsers take a text for Western European unless they are told otherwise. */
function typeOfText(type, start) {
  const isUnknown = type.startsWith('text/') && !type.includes('charset');
  return isUnknown && start.some((byte) => byte > 127) && isUTF8(start) ? `${type}; charset=utf-8` : type;
}

function isUTF8(start) {
  try {
    // As a stream: the last letter may be cut.
    new TextDecoder('utf-8', { fatal: true }).decode(start, { stream: true });
    return true;
  } catch {
    return false;
  }
}

/** The part that a player asks for. Only single ranges; anything else gets the whole file, as the standard allows. */
function readRange(header, size) {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!from && !to) {
    return undefined;
  }
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  return start > end ? 'unsatisfiable' : { start, end };
}
