/**
 * Runs in the browser: texts that stick out of their card, row or button, words that break in their middle, and texts
 * that run into each other. Only what can be seen counts.
 */
export function textFaults(): string[] {
  const found: string[] = [];
  const lines: { text: string; place: DOMRect }[] = [];
  const range = document.createRange();
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    const holder = node.parentElement!;
    const text = node.textContent!.trim();
    const isSeen = ({ left, top, width, height }: DOMRect) => {
      const there = document.elementFromPoint(left + width / 2, top + height / 2);
      return there !== null && (holder.contains(there) || there.contains(holder));
    };
    range.selectNodeContents(node);
    // Before version 128, Chromium tells where a line that was made smaller would be if the whole page were so.
    const shrunk = Reflect.has(holder, 'currentCSSZoom')
      ? null
      : holder.closest<HTMLElement>('[style*=zoom]');
    const zoom = Number(shrunk?.style.zoom || 1);
    const places = [...range.getClientRects()]
      .map(({ x, y, width, height }) => new DOMRect(x * zoom, y * zoom, width * zoom, height * zoom))
      .filter((place) => place.width > 1 && isSeen(place));
    if (text === '' || places.length === 0 || holder.closest('svg, select, pre, [aria-hidden=true]'))
      continue;
    lines.push(...places.map((place) => ({ text, place })));

    const frame = holder.closest('article, button, h1, li, section')?.getBoundingClientRect();
    const isShortened = getComputedStyle(holder).textOverflow === 'ellipsis';
    if (frame && !isShortened && places.some(({ right }) => right > frame.right + 1)) {
      found.push(`"${text}" sticks out`);
    }
    for (const { 0: word, index } of node.textContent!.matchAll(/[\p{L}\d.:]+/gu)) {
      range.setStart(node, index);
      range.setEnd(node, index + word.length);
      const tops = [...range.getClientRects()]
        .filter(({ width }) => width > 1)
        .map(({ top }) => Math.round(top));
      if (new Set(tops).size > 1) found.push(`"${word}" is broken`);
    }
  }
  for (const [index, { text, place }] of lines.entries()) {
    for (const other of lines.slice(index + 1)) {
      const width = Math.min(place.right, other.place.right) - Math.max(place.left, other.place.left);
      const height = Math.min(place.bottom, other.place.bottom) - Math.max(place.top, other.place.top);
      // Lines stand close together, with room for letters that neither has.
      if (other.text !== text && width > 2 && height > 0.4 * place.height)
        found.push(`"${text}" runs into "${other.text}"`);
    }
  }
  return [...new Set(found)];
}
