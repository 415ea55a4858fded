/*
 * Lets the user choose sites, light mode and a proxy before the login. The dialog holds no state:
 * each change goes to the settings object, which redraws it, and confirming or cancelling is left
 * to that object as well. Each centre has a row that looks up its own fields by the key names its
 * centre entry carries, so one component serves all centres. A changed proxy can lead to a second
 * dialog on top, asking for a restart.
 */
import { observer } from 'mobx-react-lite';
import { proxyProtocolOptions } from '../../../core/common/proxy-config';
import { Button, Dialog, FormRow, RadioGroup, Select, SuggestField, Switch, TextField } from '../../../ui/page/kit';
import { centres, type SiteOption } from '../../common/login/site-choice';
import type { SiteSettings } from '../../common/login/site-settings';
import { speedLevels, speedText } from '../../common/login/speed';

export const SiteDialog = observer(({ settings }: { settings: SiteSettings }) => {
  // While secondsLeft is above 0 the speed test's button is disabled and counts down. The proxy
  // row has room for one message, so a fault of the host is shown before one of the port, yet each
  // field is marked by its own.
  const { select, proxy, faults, secondsLeft } = settings;
  return (
    <Dialog title="站点设置" width={560} onConfirm={settings.confirm} onClose={settings.cancel}>
      <div className="rows">
        <FormRow group label="站点选择">
          <RadioGroup
            joined
            label="站点选择"
            value={select.select}
            options={[
              { value: '0', label: '自动' },
              { value: '1', label: '手动' },
            ]}
            onChange={(value) => settings.change({ select: value })}
          />
          <span className="hint">{select.select === '0' ? '连接响应最快的站点' : '优先连接所选站点'}</span>
          <span className="gap" />
          <Button size="s" disabled={secondsLeft > 0} onClick={() => void settings.test()}>
            {secondsLeft > 0 ? `${secondsLeft}s` : '测速'}
          </Button>
        </FormRow>
        {centres.map((centre) => (
          <CentreRow key={centre.name} centre={centre} settings={settings} />
        ))}
        <hr />
        <FormRow label="轻量模式">
          <Switch checked={settings.lightMode === 1} onChange={settings.setLightMode} />
          <span className="hint">减少登录时加载的数据，适合配置较低的电脑</span>
        </FormRow>
        <FormRow group label="代理" error={faults.proxyHost ?? faults.proxyPort}>
          <Switch label="使用代理" checked={proxy.isOpen} onChange={(isOpen) => settings.changeProxy({ isOpen })} />
          <Select
            className="protocol"
            aria-label="代理协议"
            disabled={!proxy.isOpen}
            options={proxyProtocolOptions}
            value={proxy.protocol}
            onChange={(protocol) => settings.changeProxy({ protocol })}
          />
          <TextField
            aria-label="代理IP地址"
            placeholder="IP地址"
            disabled={!proxy.isOpen}
            invalid={Boolean(faults.proxyHost)}
            value={proxy.host}
            onChange={(event) => settings.changeProxy({ host: event.target.value })}
          />
          <TextField
            className="port"
            aria-label="代理端口"
            placeholder="端口"
            disabled={!proxy.isOpen}
            invalid={Boolean(faults.proxyPort)}
            value={proxy.port}
            onChange={(event) => settings.changeProxy({ port: event.target.value })}
          />
        </FormRow>
      </div>
      {settings.asksForRestart && (
        <Dialog
          title="提示"
          width={360}
          onConfirm={() => settings.answerRestart(true)}
          onClose={() => settings.answerRestart(false)}
        >
          已修改代理设置，重启后生效
        </Dialog>
      )}
    </Dialog>
  );
});

/**
 * The row for one centre. Here centre.type, centre.address and centre.site are not values but keys
 * into the selection, so a change is written with a computed key and touches only this centre's
 * part.
 */
const CentreRow = observer(({ centre, settings }: { centre: (typeof centres)[number]; settings: SiteSettings }) => {
  const { select } = settings;
  // The selection holds a whole site, while the list control deals in values. So a chosen value is
  // looked up in these options before it is stored, and the speed beside the list is read from the
  // entry found here; a site no longer among them shows no speed.
  const options = settings.options[centre.name];
  // Automatic choice disables the controls but leaves their values in place, so what was picked by
  // hand is still there on switching back.
  const isAutomatic = select.select === '0';
  // Decides which of two inputs is drawn: free text with recent addresses, or the list of known
  // sites. Each writes to its own key, so changing the type does not by itself lose what the other
  // held.
  const isTyped = select[centre.type] === 'address';
  return (
    <FormRow group label={centre.caption} error={settings.faults[centre.name]}>
      <Select
        className="type"
        aria-label={`${centre.caption}站点类型`}
        disabled={isAutomatic}
        options={[
          { value: 'dropdown', label: '站点列表' },
          { value: 'address', label: '自定义地址' },
        ]}
        value={select[centre.type]}
        onChange={(type) => settings.change({ [centre.type]: type })}
      />
      {isTyped ? (
        <SuggestField
          aria-label={`${centre.caption}站点地址`}
          placeholder="ws://IP地址:端口，多个地址以;分隔"
          disabled={isAutomatic}
          invalid={Boolean(settings.faults[centre.name])}
          value={select[centre.address]}
          suggestions={settings.recentAddresses[centre.name].map((address) => ({ value: address, label: address }))}
          onChange={(address) => settings.change({ [centre.address]: address })}
        />
      ) : (
        <>
          <Select
            aria-label={`${centre.caption}站点`}
            disabled={isAutomatic}
            empty="该中心暂无站点"
            options={options.map((site) => ({ value: site.value, label: site.label, detail: <Speed site={site} /> }))}
            value={select[centre.site]?.value}
            onChange={(value) => settings.change({ [centre.site]: options.find((site) => site.value === value) })}
          />
          <span className="speed">
            <Speed site={options.find((site) => site.value === select[centre.site]?.value)} />
          </span>
        </>
      )}
    </FormRow>
  );
});

function Speed({ site }: { site: SiteOption | undefined }) {
  // Covers both no matching site and one without a level, so nothing is drawn where there is no
  // result to show.
  if (!site?.level) return null;
  return (
    <span className={`level ${site.level}`}>
      {speedText(site.speed)} {speedLevels[site.level]}
    </span>
  );
}
