/**
 * Puts a page without any program in the place of the till: nothing of the old one runs on or takes the host's
 * line again.
 */
export function leaveFor(lines: readonly string[], action?: { text: string; address: string }): void {
  const page = document.implementation.createHTMLDocument('tamsuAi收银');
  page.body.style.cssText = 'display:grid;place-content:center;gap:16px;height:100vh;margin:0;background:#f3f5f8;color:#22303f;font:600 22px system-ui;text-align:center';
  for (const line of lines) Object.assign(page.body.appendChild(page.createElement('div')), { textContent: line, dir: 'auto' });
  if (action) {
    const link = page.body.appendChild(page.createElement('a'));
    link.textContent = action.text;
    link.href = action.address;
    link.style.cssText = 'justify-self:center;margin-top:16px;padding:16px 48px;border-radius:8px;background:#4a7fc1;color:#fff;text-decoration:none';
  }
  const html = `<!doctype html>${page.documentElement.outerHTML}`;
  location.replace(URL.createObjectURL(new Blob([html], { type: 'text/html;charset=utf-8' })));
}
