import { createHash } from 'node:crypto';
import type { Plugin } from 'vite';

/** Lets the built page load and reach only what the app is made of and the central server, whatever gets into it. */
export function limitsContent(): Plugin {
  let server = '';
  return {
    name: 'limits-content',
    apply: 'build',
    configResolved({ env }) {
      server = new URL(String(env.VITE_SERVER_ORIGIN)).origin;
    },
    transformIndexHtml: {
      order: 'post',
      handler: (html) => ({
        html,
        tags: [
          {
            tag: 'meta',
            // Before the first script, which it must cover.
            injectTo: 'head-prepend',
            attrs: { 'http-equiv': 'Content-Security-Policy', content: policy(html, server) },
          },
        ],
      }),
    },
  };
}

function policy(html: string, server: string): string {
  const ownScripts = [...html.matchAll(/<script>([\s\S]*?)<\/script>/g)].map(
    ([, code]) => `'sha256-${createHash('sha256').update(code!).digest('base64')}'`,
  );
  return Object.entries({
    'default-src': ["'self'"],
    // The database and the reader of QR codes are WebAssembly.
    'script-src': ["'self'", "'wasm-unsafe-eval'", ...ownScripts],
    'style-src': ["'self'", "'unsafe-inline'"],
    'img-src': ["'self'", 'data:', 'blob:', server],
    'connect-src': ["'self'", server],
    'object-src': ["'none'"],
    'base-uri': ["'none'"],
    'form-action': ["'none'"],
  })
    .map(([what, sources]) => `${what} ${sources.join(' ')}`)
    .join('; ');
}
