/*
 * Sends stored files and takes uploads. For a download, the address tells how the caller proves
 * who they are, `reader` finds the person, and `sendFile` builds a whole, partial or unchanged
 * reply once reading is allowed. An upload is parsed, checked and stored file by file in one area
 * of the person's own context, and the reply lists the stored files.
 */
import { bytes } from './content.ts';
import type { Content } from './content.ts';
import { missingCapability, SiteError } from './errors.ts';
import { contentOf, etag, fileRecord, freeName, typeOf } from './files.ts';
import type { StoredFile } from './files.ts';
import { json, redirect } from './http.ts';
import type { Reply, SiteRequest } from './http.ts';
import { landscape } from './pictures.ts';
import type { Person } from './school/people.ts';
import { context, SYSTEM_CONTEXT } from './school/school.ts';
import { sessionPerson } from './pages/visit.ts';
import type { World } from './world.ts';

/**
 * The groups are the service prefix, the key prefix and the rest.
 * "/webservice/pluginfile.php/5/a.png" gives "webservice", undefined and "/5/a.png".
 */
const ADDRESS = /^\/(?:(webservice)\/)?(token)?pluginfile\.php(\/.*)?$/;

/**
 * Finds the person by one of three proofs. Only 'session' can give undefined, for somebody not
 * signed in; a wrong key throws instead.
 */
function reader(
  world: World,
  request: SiteRequest,
  door: 'token' | 'key' | 'session',
  key: string,
): Person | undefined {
  const { accounts, settings } = world;
  if (door === 'session') return sessionPerson(world, request);
  if (door === 'key') {
    if (!settings.fileKeys) throw new SiteError('cannotuseprivatekey', 'Files can’t be had by a key on this site');
    const person = accounts.people.find((one) => one.fileKey === key);
    if (!person) throw new SiteError('invalidkey', 'Invalid key');
    return person;
  }
  const person = accounts.personOf(key);
  if (!settings.downloads) {
    throw new SiteError('enabledownloadfiles', 'Downloading files is not allowed by this web service');
  }
  return person;
}

function decode(address: string): string {
  try {
    return decodeURIComponent(address);
  } catch {
    // A stray percent sign, as in "100%.txt", makes decoding throw. The address is then used as it
    // came.
    return address;
  }
}

/** Sends a file of the site to who may read it. */
export function answerFile(world: World, request: SiteRequest): Reply {
  const [, service, byKey, rest = ''] = ADDRESS.exec(request.path)!;
  const door = byKey ? 'key' : service ? 'token' : 'session';
  // The query is already decoded, so only the path goes through `decode`.
  let address = request.query.get('file') ?? decode(rest);
  let key = request.query.get('token') ?? '';
  // Here the key is the first part of the path: "/abc/5/a.png" gives the key "abc" and the address
  // "/5/a.png". Parts that are absent become empty texts, so both variables stay strings.
  if (byKey) [, key, address] = /^\/([^/]*)(\/.*)?$/.exec(address)?.map((part) => part ?? '') ?? ['', '', ''];
  try {
    // Looked up before the person, so a file that can't be found is reported even to a caller with
    // a wrong key.
    const file = world.files.find(address);
    const person = reader(world, request, door, key);
    // Files of the system context need no person. For others, a caller without a session is sent
    // to the sign-in page.
    const free = file.contextId === SYSTEM_CONTEXT;
    if (!person && !free) return redirect(`${request.root}/login/index.php`);
    // The picture of a course invites those who aren't in it yet.
    const invites = file.area === 'overviewfiles';
    if (person && !invites && !world.school.mayReadContext(person, file.contextId))
      throw missingCapability('view this file');
    return sendFile(file, request);
  } catch (error) {
    if (!(error instanceof SiteError)) throw error;
    // Only a missing record gives 404. Other refusals share one status, which the settings can
    // change.
    const status = error.errorcode === 'invalidrecord' ? 404 : world.settings.refusedFileStatus;
    return json({ error: error.message, ...error.record() }, status);
  }
}

/** Part of the content, counted from its own beginning. */
function slice(content: Content, start: number, end: number): Content {
  // With start 100 and end 200 the size is 100, and reading 0 to 10 reads 100 to 110 of the whole.
  // Nothing is read before `read` is called.
  return { size: end - start, read: (from, to) => content.read(start + from, start + to) };
}

function sendFile(file: StoredFile, request: SiteRequest): Reply {
  // A preview is a picture made for the purpose, not the stored content. Files that aren't images
  // ignore the wish.
  const preview = request.query.get('preview') && file.type.startsWith('image/');
  const content = preview ? bytes(landscape(file.name.length, 120, 90)) : contentOf(request.root, file);
  const tag = etag(file);
  const download = request.query.get('forcedownload') === '1';
  // `file.changed` counts seconds, while `Date` wants milliseconds. The name is percent-encoded
  // because a header can't carry every character as it is.
  const headers: Record<string, string> = {
    'content-type': file.type.startsWith('text/') ? `${file.type}; charset=utf-8` : file.type,
    'last-modified': new Date(file.changed * 1000).toUTCString(),
    etag: tag,
    'accept-ranges': 'bytes',
    'cache-control': 'private, max-age=0, no-cache',
    'content-disposition': `${download ? 'attachment' : 'inline'}; filename*=UTF-8''${encodeURIComponent(file.name)}`,
  };
  if (file.withoutLength) headers['content-length'] = '';
  // Comes before the ranges: a caller whose copy is current needs no part of it.
  if (request.headers['if-none-match'] === tag) return { status: 304, headers };
  // Matches a single range. A list such as "bytes=0-1,5-6" doesn't match and gets the whole file.
  const range = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? '');
  // A part is worth sending only if the caller's earlier part belongs to the same file. With
  // another tag, or a date, in `if-range`, the whole file goes out.
  const current = !request.headers['if-range'] || request.headers['if-range'] === tag;
  if (!range || !current || (!range[1] && !range[2])) return { headers, body: content };
  // Without a first number the range counts from the end: "bytes=-500" of 2000 bytes starts at
  // 1500. Asking for more than there is starts at 0.
  const start = range[1] ? Number(range[1]) : Math.max(0, content.size - Number(range[2]));
  // `end` is the first byte not sent, while the header names the last one sent, hence the 1 added
  // here and taken off below. "bytes=0-99" gives end 100 and the header "bytes 0-99/2000".
  const end = range[1] && range[2] ? Math.min(Number(range[2]) + 1, content.size) : content.size;
  // Reached by a start at or past the end of the file and by reversed ranges.
  if (start >= end) return { status: 416, headers: { ...headers, 'content-range': `bytes */${content.size}` } };
  headers['content-range'] = `bytes ${start}-${end - 1}/${content.size}`;
  return { status: 206, headers, body: slice(content, start, end) };
}

/** Takes files into the drafts of who sends them. */
export async function answerUpload(world: World, request: SiteRequest): Promise<Reply> {
  const refuse = (code: string, message: string) => json({ error: message, errortype: code });
  let form: FormData;
  try {
    const headers = { 'content-type': request.headers['content-type'] ?? '' };
    // The platform's own parser splits the form. It needs the original content type, which holds
    // the boundary between the parts.
    form = await new Response(new Uint8Array(request.body), { headers }).formData();
  } catch {
    return refuse('invalidrequest', 'The upload could not be read');
  }
  // A failure here isn't turned into a reply by `refuse` but thrown to the caller. A token in the
  // form wins over one in the address.
  const person = world.accounts.personOf(String(form.get('token') ?? request.query.get('token') ?? ''));
  if (!world.settings.uploads) {
    return refuse('fileuploadsdisabled', 'Uploading files is not allowed by this web service');
  }
  const area = String(form.get('filearea') ?? 'draft');
  if (area !== 'draft' && area !== 'private') {
    return refuse('invalidfilearea', 'File uploads can only be made to "private" or "draft"');
  }
  const given = String(form.get('itemid') ?? '0');
  if (!/^\d+$/.test(given)) return refuse('invaliditemid', 'The item id must be a number');
  // A draft with the number 0, or with none, gets a new number; private files are kept under 0.
  // Chosen once before the loop, so the files of one upload land together.
  const itemId = area === 'private' ? 0 : Number(given) || world.newDraft();
  const place = { contextId: context.person(person.id), component: 'user', area, itemId };
  // Whatever isn't text is a file, whichever field it came in.
  const files = [...form.values()].filter((value) => typeof value !== 'string');
  if (!files.length) return refuse('nofile', 'No file was uploaded');
  const path = String(form.get('filepath') ?? '/');
  const stored = [];
  for (const file of files) {
    const content = bytes(new Uint8Array(await file.arrayBuffer()));
    // The names are listed anew for each file, so that two files of the same name in one upload
    // don't clash. Slashes are dropped: "a/b.txt" becomes "ab.txt".
    const name = freeName(file.name.replace(/[/\\]/g, ''), new Set(world.files.list(place).map((one) => one.name)));
    const kept = world.files.add(place, { path, name, type: typeOf(name), content: () => content });
    const record = fileRecord(request.root, kept);
    stored.push({
      ...place,
      contextid: place.contextId,
      filearea: area,
      itemid: itemId,
      ...record,
      url: record.fileurl,
      author: person.username,
      license: 'unknown',
    });
  }
  // The spellings `contextId` and `itemId` served the store; the reply has `contextid` and
  // `itemid` instead.
  return json(stored.map(({ contextId: _, itemId: __, ...record }) => record));
}
