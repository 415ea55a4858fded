import type { ComponentProps } from 'react';
import { processLog } from '../../../core/common/process-log';
import { classes } from './classes';
import { Icon, isIconName } from './icons';

// Pictures by name, for who has more of them than the kit's own icons. A plugin hands in what its folder holds:
//   addSvgIcons(import.meta.glob('./images/*.svg', { query: '?raw', import: 'default', eager: true }))

const pictures = new Map<string, string>();

/** The markup of each picture by its file or name. A second one of the same name takes the place of the first. */
export function addSvgIcons(files: Readonly<Record<string, string>>): void {
  for (const [path, markup] of Object.entries(files)) {
    const name = path.replace(/^.*\/|\.svg$/g, '');
    if (pictures.has(name)) processLog.warn(`存在重复 ${name}.svg, 将覆盖`);
    pictures.set(name, markup);
  }
}

export interface SvgIconProps extends Omit<ComponentProps<'span'>, 'children' | 'dangerouslySetInnerHTML'> {
  icon?: string;
}

export function SvgIcon({ icon = '', className, ...rest }: SvgIconProps) {
  const look = classes('tm-svg-icon', className);
  const markup = pictures.get(icon);
  if (markup === undefined && isIconName(icon)) {
    return (
      <span className={look} {...rest}>
        <Icon name={icon} />
      </span>
    );
  }
  if (markup === undefined) processLog.warn(`[SvgIcon] 不存在 ${icon}.svg`);
  // biome-ignore lint/security/noDangerouslySetInnerHtml: files of the program itself
  return <span className={look} dangerouslySetInnerHTML={{ __html: markup ?? '<i></i>' }} {...rest} />;
}
