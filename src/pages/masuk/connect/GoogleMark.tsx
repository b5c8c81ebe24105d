/** The four colours are the mark's own, in both themes. */
export function GoogleMark() {
  return (
    <svg viewBox="0 0 48 48" className="size-5.5" aria-hidden>
      <path
        fill="#4285F4"
        d="M45 24.5c0-1.6-.1-2.8-.4-4.1H24v7.6h12c-.2 2-1.5 5-4.5 7l6.9 5.3C42.6 36.5 45 31 45 24.5z"
      />
      <path
        fill="#34A853"
        d="M24 46c5.9 0 10.9-1.9 14.4-5.7l-6.9-5.3c-1.8 1.3-4.3 2.2-7.5 2.2-5.8 0-10.7-3.8-12.4-9.1l-7.1 5.5C8 40.9 15.4 46 24 46z"
      />
      <path fill="#FBBC05" d="M11.6 28.1a13.5 13.5 0 0 1 0-8.2l-7.1-5.5a22 22 0 0 0 0 19.2z" />
      <path
        fill="#EA4335"
        d="M24 10.8c4.1 0 6.9 1.8 8.5 3.3l6.2-6C34.9 4.5 29.9 2 24 2 15.4 2 8 7.1 4.5 14.4l7.1 5.5c1.7-5.3 6.6-9.1 12.4-9.1z"
      />
    </svg>
  );
}
