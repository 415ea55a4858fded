// What only a start with an update needs: all others come up sooner without it.
export { unzip } from '../../base/core/node/archive';
export { md5 } from '../../base/core/node/digest';
