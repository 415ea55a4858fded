import { env, getPaths } from '../../base/core/node/env';
import { launch } from './launch';

// What the installation starts. All else comes with the version that is chosen here.

const { resource, userData } = getPaths();
await launch({
  ...{ resource, userData },
  containerVersion: env['PACKAGE_CONTAINER_VERSION'] ?? '',
  contentVersion: env['PACKAGE_CONTENT_VERSION'] ?? '',
  runOwn: () => import('./terminal.entry'),
});
