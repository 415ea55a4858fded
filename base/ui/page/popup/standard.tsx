/*
 * Turns options that name an icon, a title line and a body into those that `Popup` and `Modal`
 * open. The confirm and notice variants lay their defaults under the caller's options, then go
 * through `inTemplate`, which picks a template and hands it on as `frame`.
 */
import type { ReactNode } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/icons';
import type { PopupOptions } from './popup';

// What most popups look like: an icon, a line that says it, and what is to be known besides.

export type TemplateName = 'infoWithTitle' | 'infoWithIconTitle';

interface TemplateProps {
  icon?: ReactNode;
  contentTitle?: ReactNode;
  children?: ReactNode;
}

export const StandardIcon = {
  success: <Icon name="success" size={20} />,
  warn: <Icon name="warning" size={20} />,
  error: <Icon name="error" size={20} />,
  info: <Icon name="info" size={20} />,
} as const;

export const StandardTemplate = {
  infoWithTitle: ({ contentTitle, children }: TemplateProps) => (
    <div className="tm-info">
      {contentTitle && <b>{contentTitle}</b>}
      {children}
    </div>
  ),
  infoWithIconTitle: ({ icon, ...rest }: TemplateProps) => (
    <div className="tm-info with-icon">
      <span className="sign">{icon}</span>
      <StandardTemplate.infoWithTitle {...rest} />
    </div>
  ),
} as const;

export interface StandardOptions<Content = unknown> extends PopupOptions<Content> {
  icon?: ReactNode;
  contentTitle?: ReactNode;
  contentBody?: ReactNode;
  template?: TemplateName;
}

/** The options with their content in the template that suits it. */
export function inTemplate<Content>(options: StandardOptions<Content>): PopupOptions<Content> {
  // `contentBody` counts only where `content` is undefined; a null `content` stays null.
  const { icon, contentTitle, contentBody, content = contentBody, template, className, ...rest } = options;
  // An icon and a `contentTitle` together give "infoWithIconTitle", the title alone
  // "infoWithTitle", neither no frame at all.
  const name = template ?? (icon ? 'infoWithIconTitle' : contentTitle ? 'infoWithTitle' : undefined);
  const Template = name && StandardTemplate[name];
  return {
    ...rest,
    className: classes(className, name),
    content,
    ...(Template && {
      // Wrapped here and not in `content`, since `PopupView` clones `content` to give it the ref
      // and setters, which the template would otherwise get.
      frame: (inner) => (
        <Template icon={icon} contentTitle={contentTitle}>
          {inner}
        </Template>
      ),
    }),
  };
}

export function standardConfirm<Content>(options: StandardOptions<Content>): PopupOptions<Content> {
  return inTemplate({ title: '询问', buttons: ['确认', '取消'], ...options });
}

export function standardNotice<Content>(options: StandardOptions<Content>): PopupOptions<Content> {
  // A caller's `className` replaces "modal-notice" and isn't added to it.
  return inTemplate({ title: '提示', className: 'modal-notice', buttons: ['确认'], ...options });
}
