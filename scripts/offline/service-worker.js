/* global FILES, VERSION */
// Keeps the whole app in the browser, so that it opens and sells without a network. The build puts the
// list of its files and their version before this script.

// A new version is stored beside the old one. It waits until the app starts again, since its screens
// would not fit those that are open.
self.addEventListener('install', (event) => {
  event.waitUntil(keepAll());
});

// What has come stays for the next try: on a poor line, one of so many files is easily lost.
async function keepAll() {
  const cache = await caches.open(VERSION);
  const tries = await Promise.allSettled(FILES.map((file) => keep(file, cache)));
  const failures = tries.filter(({ status }) => status === 'rejected').map(({ reason }) => reason);
  if (failures.length === 0) return;
  if (failures.some(({ name }) => name === 'QuotaExceededError')) await leaveRoom();
  throw failures[0];
}

// On a tablet that is nearly full, half a version would take what the next sales need, and so would each further try.
async function leaveRoom() {
  await caches.delete(VERSION);
  for (const window of await openWindows()) window.postMessage('penuh');
}

function openWindows() {
  return self.clients.matchAll({ type: 'window', includeUncontrolled: true });
}

// All names but those of the pages change with the content, so an older version may have the same file.
async function keep(file, cache) {
  const isLasting = !isPageName(file);
  if (isLasting && (await cache.match(file))) return;
  const older = isLasting && (await caches.match(file));
  await cache.put(file, older && isAnswerFor(file, older) ? older : await fetchFile(file));
}

// While a release is still being uploaded, some hosts answer with the start page for what isn't there yet, and the
// browser may remember that answer.
async function fetchFile(file) {
  // An old page that the browser still had by itself would be kept for good, and ask for files that are gone.
  const first = await fetch(file, { cache: isPageName(file) ? 'no-cache' : 'default' });
  if (isAnswerFor(file, first)) return first;
  const second = await fetch(file, { cache: 'reload' });
  if (isAnswerFor(file, second)) return second;
  throw new Error(`Versi baru belum lengkap di server: ${file}`);
}

function isAnswerFor(file, answer) {
  return answer.ok && isPage(answer) === isPageName(file);
}

function isPageName(file) {
  return file.endsWith('.html');
}

function isPage(answer) {
  return (answer.headers.get('Content-Type') ?? '').startsWith('text/html');
}

self.addEventListener('message', (event) => {
  // The one that asked may be closed by now, and somebody work in the only one left.
  const isAlone = (windows) => windows.length === 1 && windows[0].id === event.source.id;
  event.waitUntil(openWindows().then((windows) => isAlone(windows) && self.skipWaiting()));
});

self.addEventListener('activate', (event) => {
  event.waitUntil(
    caches
      .keys()
      // They stand in the order in which they came. What the next version has already stored must stay.
      .then((versions) => versions.slice(0, versions.indexOf(VERSION)))
      .then((old) => Promise.all(old.map((version) => caches.delete(version))))
      // Screens that the first window hasn't opened yet come from here too.
      .then(() => self.clients.claim()),
  );
});

self.addEventListener('fetch', (event) => {
  const { request } = event;
  if (request.method !== 'GET' || new URL(request.url).origin !== self.location.origin) return;
  event.respondWith(answer(request));
});

async function answer(request) {
  // Whoever builds the app on this machine wants to see what has just been built.
  if (request.mode === 'navigate' && self.location.hostname === 'localhost') {
    const fresh = await fetch(request).catch(() => undefined);
    if (fresh?.ok) return fresh;
  }
  const cache = await caches.open(VERSION);
  // Servers that vary by origin would hide the files from the very page that needs them.
  const kept = await cache.match(request, { ignoreSearch: true, ignoreVary: true });
  // Earlier versions could keep the start page in place of a script.
  if (kept && (request.mode === 'navigate' || !isPage(kept))) return kept;
  const start = request.mode === 'navigate' ? await cache.match('index.html') : undefined;
  return start ?? fetch(request);
}
