// Which of a machine's network adapters is the real one. The firm's servers know a terminal by its address and MAC,
// and those of a virtual machine's or a VPN's adapter would be refused.

/** What the system tells of one address of an adapter. */
export interface AdapterAddress {
  address: string;
  family: string;
  mac: string;
  internal: boolean;
}

/** One record of the Windows listing. Only `mac` and `desc` surely belong to the same adapter. */
export interface AdapterRecord {
  [key: string]: string | string[] | boolean | undefined;
  mac?: string;
  desc?: string;
  dns?: string[];
  isMain?: boolean;
}

const labels: Record<string, string> = {
  '连接特定的 DNS 后缀': 'dnsSuffix',
  'Connection-specific DNS Suffix': 'dnsSuffix',
  描述: 'desc',
  Description: 'desc',
  物理地址: 'mac',
  'Physical Address': 'mac',
  'IPv6 地址': 'ipv6',
  'IPv6 Address': 'ipv6',
  '本地链接 IPv6 地址': 'ipv6LinkLocal',
  'Link-local IPv6 Address': 'ipv6LinkLocal',
  'IPv4 地址': 'ipv4',
  'IPv4 Address': 'ipv4',
  子网掩码: 'netmask',
  'Subnet Mask': 'netmask',
  默认网关: 'gateway',
  'Default Gateway': 'gateway',
  'DHCP 服务器': 'dhcp',
  'DHCPv6 IAID': 'dhcpv6IAID',
  'DHCPv6 客户端 DUID': 'dhcpv6DUID',
  'DNS 服务器': 'dns',
};

const virtualMachines =
  /^(00:05:69|00:0c:29|00:50:56|00:1c:42|02:00:4c|00:03:ff|00:0f:4b|00:16:3e|08:00:27|0a:00:27|00:ff:78|00:ff:9d)/i;

const virtualAdapters = [
  'virtual',
  ' vpn ',
  ' ssl ',
  'tap-windows',
  'hyper-v',
  'km-test',
  'microsoft loopback',
  'sangfor ',
  'bluetooth',
];

/** The records of "ipconfig /all", Chinese or English. A record ends with the adapter's physical address. */
export function parseAdapterListing(listing: string): AdapterRecord[] {
  const records: AdapterRecord[] = [];
  let record: AdapterRecord = {};
  let last = '';
  // dotted leaders stand between a label and its colon
  for (const line of listing.replace(/(\. )+:/g, ':').split(/\r?\n/)) {
    if (!line.startsWith('  ')) continue;
    const colon = line.indexOf(':');
    if (colon >= 0) {
      const label = line.slice(0, colon).trim();
      last = labels[label] ?? label;
      let value = line.slice(colon + 1).trim();
      if (/首选|Preferred/.test(value)) {
        value = value.replace(/[^\d.]/g, '');
        record.isMain = true;
      }
      record[last] = last === 'dns' ? [value] : value;
    } else if (last === 'dns' && record.dns && /\d+(\.\d+){3}/.test(line)) {
      record.dns.push(line.trim());
    }
    if (record.mac) {
      records.push({ ...record, mac: record.mac.replaceAll('-', ':').toLowerCase() });
      record = {};
    }
  }
  return records;
}

/**
 * The addresses of the physical adapters, in the system's order. Where the adapters' descriptions can't be had, only
 * the first of several is named.
 */
export function choosePhysical<T extends AdapterAddress>(
  addresses: readonly T[],
  family: string,
  readRecords: () => AdapterRecord[] | undefined,
  onError: (error: unknown) => void,
): T[] {
  const outer = addresses.filter((entry) => !entry.internal && entry.mac && entry.address && entry.family === family);
  if (outer.length < 2) return outer;
  const real = outer.filter(({ mac }) => /[^0:]/.test(mac) && !virtualMachines.test(mac));
  if (real.length < 2) return real;
  try {
    const records = readRecords();
    if (!records?.length) return real.slice(0, 1);
    return real.filter((entry) => !isVirtual(records, entry.mac.toLowerCase()));
  } catch (error) {
    onError(error);
    return real;
  }
}

function isVirtual(records: AdapterRecord[], mac: string): boolean {
  const descriptions = records.flatMap((record) =>
    record.mac === mac && record.desc ? [record.desc.toLowerCase()] : [],
  );
  return (
    descriptions.length > 0 &&
    virtualAdapters.some((word) => descriptions.every((description) => description.includes(word)))
  );
}
