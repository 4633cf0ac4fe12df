const entities: Readonly<Record<string, string>> = { lt: '<', gt: '>', quot: '"', apos: "'", amp: '&' };

const plain = (content: string): string =>
  content.replace(/<!\[CDATA\[([^]*?)\]\]>|<!--[^]*?-->|<[^>]*>|&(#x?)?(\w+);/g, (_found, literal?: string, numeric?: string, name?: string) => {
    if (literal !== undefined) return literal;
    if (name === undefined) return '';
    return numeric ? String.fromCodePoint(parseInt(name, numeric === '#' ? 10 : 16)) : (entities[name] ?? '');
  });

/** The texts of the elements directly below the root, by their names without a prefix. Throws where the document is not whole. */
export function readFlatXml(document: string): Record<string, string> {
  const [, , content] = /^\s*(?:<\?[^]*?\?>\s*)?<([\w:.-]+)[^>]*>([^]*)<\/\1\s*>\s*$/.exec(document) ?? [];
  if (content === undefined) throw new Error('XML解析失败');
  const texts: Record<string, string> = {};
  for (const [, , name, empty, inner] of content.matchAll(/<((?:[\w.-]+:)?([\w.-]+))(?:\s[^>]*?)?(?:(\/)>|>([^]*?)<\/\1\s*>)/g)) texts[name!] = empty ? '' : plain(inner!);
  return texts;
}
