import * as constants from '../../../core/common/constants-package';
import * as common from '../../../core/page/common-package';
import * as node from '../../../core/page/node-package';
import { packageResolver } from '../../../host/common/modules';
import { addModuleResolver, installPageModules } from '../../../host/page/page-modules';
import * as ui from '../../../ui/page/ui-package';
import * as trade from '../../common/trade-package';
import * as renderer from '../renderer-package';

const packages = {
  '@ob/common': common,
  '@ob/constants': constants,
  '@ob/node': node,
  '@ob/renderer': renderer,
  '@ob/trade': trade,
  '@ob/ui': ui,
};

/** Lets scripts that are no modules ask for the shared packages by name. */
export function servePackages(): void {
  addModuleResolver(packageResolver(packages));
  installPageModules();
}
