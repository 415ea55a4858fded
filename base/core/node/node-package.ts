// The package `@ob/node`, as plugins import it. What it exports is an interface: nothing may be taken away.

export { downloadArchive, packFiles, tgzip, untgzip, unzip, zip } from './archive';
export { getMd5ByPlainObject, md5 } from './digest';
export { execPromisfy, execSync } from './exec';
export { existingFiles, mkdirp, readBase64, readText, rmrf, rmrfAsync } from './files';
export { HttpClient as Request } from './http-client';
export { getNetworkInfoByExec, getNetworkInfoByOS } from './network';
