/** Pages that run without being seen. */
const hiddenPages = ['receiveProcess', 'localGateway', 'dialog', 'placeholder'];

/**
 * What a page calls itself in logs and channels. `path` is its address, e.g. "/pages/app/page/login.html" or
 * "/pages/plugins/Query/page/index.html"; a project or the page itself may have set another name.
 */
export function getRunEnvId(path: string, projectId?: string, givenId?: string): string {
  if (projectId || givenId) return (projectId || givenId) as string;
  const parts = path
    .replace(/\.html$/, '')
    .split(/[\\/]/)
    .filter(Boolean);
  if (parts.length <= 3) return 'unknown';
  const page = parts.at(-1) as string;
  const plugins = parts.lastIndexOf('plugins');
  if (plugins >= 0 && parts[plugins + 1]) return parts[plugins + 1] as string;
  const extensions = parts.lastIndexOf('extensions');
  if (extensions > 0) return parts[extensions - 1] as string;
  if (page === 'login' || page === 'main' || hiddenPages.includes(page)) return page;
  return parts.at(-2) as string;
}
