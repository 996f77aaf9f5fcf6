/*
 * Draws one page of the UI kit, chosen and varied by the query string. On load the module reads
 * the query, picks the sample texts, publishes `kit` on window, sets theme and text size on the
 * root element and waits for the translations; only then does it mount the chosen entry of PAGES
 * beside the overlay host. The pages share the samples in `s` and pass `nothing` where a callback
 * has no consequence. Where tests need to see an effect, a page writes it into `kit` or shows it
 * in its own DOM.
 */
import { Bell, BellOff, CirclePause, Info, Mail, MailCheck, Moon, Pin, Plus, Trash2, UserPlus } from 'lucide-react';
import { type ReactNode, StrictMode, useEffect, useMemo, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { groupByIndexLetter } from '@/format/letterIndex';
import { getI18n, i18n } from '@/i18n/i18n';
import { handleBack } from '@/mobile/shell/frame/backHandlers';
import '@/styles/index.css';
import '@/styles/font.css';
import { AmountEcho, AmountField } from '@/ui/AmountField';
import { AsyncView } from '@/ui/AsyncView';
import { Avatar } from '@/ui/Avatar';
import { BottomBar } from '@/ui/BottomBar';
import { Button } from '@/ui/Button';
import { CardRow } from '@/ui/CardRow';
import { CheckRow } from '@/ui/CheckRow';
import { ChoiceChips } from '@/ui/ChoiceChips';
import { CodeField } from '@/ui/CodeField';
import { CoinArt } from '@/ui/CoinArt';
import { DiceArt } from '@/ui/DiceArt';
import { EmptyBlock } from '@/ui/EmptyBlock';
import { EntryRow } from '@/ui/EntryRow';
import { FieldFeedback, FieldFrame } from '@/ui/FieldFrame';
import * as feedback from '@/ui/feedback';
import { HandArt } from '@/ui/HandArt';
import { IconButton } from '@/ui/IconButton';
import {
  DiceIcon,
  PacketIcon,
  RpsIcon,
  TabChatFilledIcon,
  TabContactsFilledIcon,
  TabMeFilledIcon,
  TransferIcon,
  WaveIcon,
} from '@/ui/Icons';
import { IndexedList } from '@/ui/IndexedList';
import { InlineNotice } from '@/ui/InlineNotice';
import { InputField } from '@/ui/InputField';
import { KeyValueRow } from '@/ui/KeyValueRow';
import { ListRow } from '@/ui/ListRow';
import { ListSection } from '@/ui/ListSection';
import { OverlayHost } from '@/ui/OverlayHost';
import { PhoneField } from '@/ui/PhoneField';
import { ProgressBar } from '@/ui/ProgressBar';
import { PullToRefresh } from '@/ui/PullToRefresh';
import { RadioGroup } from '@/ui/RadioGroup';
import { ResultPage } from '@/ui/ResultPage';
import { SearchEntry } from '@/ui/SearchEntry';
import { SearchField } from '@/ui/SearchField';
import { SelectField } from '@/ui/SelectField';
import { SkeletonBubbles, SkeletonList } from '@/ui/Skeleton';
import { StatusArt } from '@/ui/StatusArt';
import { StatusTag } from '@/ui/StatusTag';
import { SwipeRow } from '@/ui/SwipeRow';
import { SwitchRow } from '@/ui/SwitchRow';
import { TextField } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import { UnreadBadge } from '@/ui/UnreadBadge';
import { UnreadDot } from '@/ui/UnreadDot';
import { VerifiedBadge } from '@/ui/VerifiedBadge';
import './gallery.css';
import { samplesFor } from './samples';

/*
 * Every component of the kit, for the eye and for the tests beside it.
 * ?page=fields&lang=zh-CN&dark&long&text=200
 */

const query = new URLSearchParams(location.search);
/**
 * Picks the samples here and the translations at the end of the module, so both are in the same
 * language.
 */
const language = query.get('lang') ?? 'en-US';
/**
 * Presence alone counts: ?long and ?long=0 both ask for the long samples. Read once, so another
 * choice needs a new page load.
 */
const s = samplesFor(language, query.has('long'));
/**
 * For handlers that a component needs in order to look or act as clickable, where nobody observes
 * the call.
 */
const nothing = () => {};

function Board({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="board">
      <h2>{title}</h2>
      {children}
    </section>
  );
}

const Row = ({ children }: { children: ReactNode }) => <div className="board__row">{children}</div>;

/**
 * The frame of the pages that are plain collections of components. Contacts, Empty, Result and
 * Layers bring their own, because there the component under view takes the place of this scroll
 * area.
 */
const Boards = ({ children }: { children: ReactNode }) => (
  <>
    <TopBar title={s.row} back onBack={nothing} action={{ label: s.button, onClick: nothing }} />
    <main className="vq-scroll">
      <div className="vq-page__pad boards">{children}</div>
    </main>
  </>
);

/**
 * Only the choices hold state, so that they can be operated; buttons, tags, progress bars and
 * notices have fixed props and keep their look however often they are pressed.
 */
function Controls() {
  // One flag drives two rows, the second showing its opposite. At the start the first is checked;
  // checking the second reports true, which stores false, so the first clears and exactly one
  // stays checked.
  const [checked, setChecked] = useState(true);
  // Has to equal the `value` of one of the items below, not its label, for a chip to be chosen at
  // the start.
  const [chip, setChip] = useState<string>('today');
  const [persona, setPersona] = useState<string>('friendly');
  const [isOn, setIsOn] = useState(true);
  // The badge counts cover one, two and three digits. The first progress bar stands at about 42
  // percent (5,452,595 of 12,897,484); the second has the same amount received but no total, so no
  // share can be worked out from its props.
  return (
    <Boards>
      <Board title="Buttons">
        <Row>
          <Button size="lg" onClick={nothing}>
            {s.button}
          </Button>
          <Button size="lg" variant="secondary" onClick={nothing}>
            {s.button}
          </Button>
          <Button size="lg" variant="danger" onClick={nothing}>
            {s.button}
          </Button>
          <Button size="lg" variant="text" onClick={nothing}>
            {s.button}
          </Button>
        </Row>
        <Row>
          <Button onClick={nothing}>{s.button}</Button>
          <Button variant="secondary" onClick={nothing}>
            {s.button}
          </Button>
          <Button icon={<Plus className="vq-icon" />} onClick={nothing}>
            {s.button}
          </Button>
          <Button loading onClick={nothing}>
            {s.button}
          </Button>
        </Row>
        <Row>
          <Button size="sm" onClick={nothing}>
            {s.button}
          </Button>
          <Button size="sm" variant="secondary" onClick={nothing}>
            {s.button}
          </Button>
          <Button size="sm" variant="text" onClick={nothing}>
            {s.button}
          </Button>
          <Button disabled onClick={nothing}>
            {s.button}
          </Button>
          <IconButton label="New" badge={<UnreadDot />} onClick={nothing}>
            <Plus className="vq-icon" />
          </IconButton>
        </Row>
      </Board>
      <Board title="Choices">
        <ChoiceChips
          ariaLabel="How long"
          value={chip}
          onChange={setChip}
          items={[
            { value: 'hour', label: '1 hour' },
            { value: 'hours', label: '4 hours' },
            { value: 'today', label: 'Today' },
            { value: 'day', label: '24 hours' },
          ]}
        />
        <ListSection inset="text">
          <CheckRow label={s.choice} checked={checked} onChange={setChecked} />
          <CheckRow label={s.message} checked={!checked} onChange={(value) => setChecked(!value)} />
        </ListSection>
        <ListSection inset="text">
          <RadioGroup
            ariaLabel="Persona"
            value={persona}
            onChange={setPersona}
            options={[
              { value: 'friendly', label: s.name, tag: 'Recommended', subtitle: s.message },
              { value: 'quiet', label: s.label, disabled: true },
              { value: 'concise', label: s.value },
            ]}
          />
          <SwitchRow
            icon={<Moon className="vq-icon" />}
            label={s.row}
            subtitle={s.note}
            value={isOn}
            onChange={setIsOn}
          />
        </ListSection>
      </Board>
      <Board title="Tags, badges, progress">
        <Row>
          <UnreadBadge count={3} />
          <UnreadBadge count={28} />
          <UnreadBadge count={100} />
          <UnreadBadge count={7} muted />
          <UnreadDot />
          <UnreadDot muted />
          <VerifiedBadge />
          <VerifiedBadge size="md" />
        </Row>
        <Row>
          <StatusTag tone="neutral" label={s.button} />
          <StatusTag tone="success" label={s.button} />
          <StatusTag tone="warning" label={s.label} />
          <StatusTag tone="danger" label={s.label} />
        </Row>
        <ProgressBar label={s.message} received={5_452_595} total={12_897_484} />
        <ProgressBar label={s.message} received={5_452_595} />
      </Board>
      <Board title="Notices">
        <InlineNotice
          tone="brand"
          icon={<Bell className="vq-icon" />}
          text={s.message}
          action={{ label: s.button, onPress: nothing }}
        />
        <InlineNotice
          tone="warning"
          icon={<CirclePause className="vq-icon" />}
          title={s.row}
          text={s.message}
          action={{ label: s.button, onPress: nothing, busy: true }}
        />
        <InlineNotice tone="danger" text={s.error} onClose={nothing} closeLabel="Close" />
        <InlineNotice tone="info" icon={<Info className="vq-icon" />} text={s.note} />
        <InlineNotice text={s.error} />
      </Board>
    </Boards>
  );
}

/**
 * Most inputs take a defaultValue and keep their own text, so typing does not render this page
 * again. Only the area code and the selected question are held here and handed back as props.
 */
function Fields() {
  const [areaCode, setAreaCode] = useState('+86');
  // Undefined until a choice is made, so the field starts without a value and with its
  // placeholder. The stored value is 'a' or 'b', not the label shown.
  const [question, setQuestion] = useState<string>();
  // The wrong-name field and its message belong together through "taken", used both as errorId and
  // as the feedback's id; change them together. AmountEcho shows a fixed text and does not follow
  // what is typed into the amount. The search field adds each reported query to kit.queries; `kit`
  // is declared further down, which works because the handler runs only after the module has been
  // evaluated that far.
  return (
    <Boards>
      <Board title="Fields">
        <FieldFrame band={<FieldFeedback text={s.hint} />}>
          <TextField label={s.label} defaultValue="Maren" maxLength={24} testId="name" clearable />
        </FieldFrame>
        <FieldFrame band={<FieldFeedback id="taken" tone="error" text={s.error} />}>
          <TextField label={s.label} defaultValue="maren" error errorId="taken" />
        </FieldFrame>
        <TextField label={s.label} kind="password" defaultValue="autumnpath9" />
        <TextField label={s.label} placeholder={s.hint} multiline maxLength={200} testId="lines" />
        <TextField label={s.label} defaultValue="Maren" disabled />
        <PhoneField
          label={s.label}
          placeholder={s.label}
          areaCode={areaCode}
          onAreaCodeChange={setAreaCode}
          testId="phone"
        />
        <SelectField
          label={s.label}
          placeholder={s.hint}
          value={question}
          onChange={setQuestion}
          options={[
            { value: 'a', label: s.choice },
            { value: 'b', label: s.row },
          ]}
        />
        <AmountField
          label={s.label}
          symbol="$"
          decimals={2}
          defaultValue="48.00"
          helper={s.hint}
          action={{ label: s.button, onClick: nothing }}
          testId="amount"
        />
        <AmountEcho text="$48.00" sub={s.name} />
        <CodeField length={6} ariaLabel="Code" testId="code" />
        <CodeField length={6} ariaLabel="Wrong code" error />
        <SearchField placeholder={s.label} testId="search" onQuery={(text) => kit.queries.push(text)} />
        <SearchEntry onClick={nothing} />
      </Board>
      <Board title="Profile">
        <ListSection inset="text">
          <InputField label={s.label} defaultValue={s.name} maxLength={24} />
          <InputField label={s.row} defaultValue={s.message} multiline maxLength={80} />
        </ListSection>
      </Board>
    </Boards>
  );
}

/**
 * Rows without state, each with another mix of optional parts, so that spacing and alignment can
 * be compared within one section.
 */
function Rows() {
  // The switch in the entry row is given a constant true and a handler that does nothing, so its
  // prop never changes. The long unbroken value has no spaces to wrap at, which is what the middle
  // overflow has to cope with. The avatars cover a person online, a group, one without a picture
  // state and a deleted account.
  return (
    <Boards>
      <CardRow
        variant="profile"
        leading={<Avatar id="4" name={s.name} size="xl" />}
        title={s.name}
        nameAdornment={<VerifiedBadge size="md" />}
        copy={{ text: '10482906', label: 'User ID: 10 482 906' }}
        onClick={nothing}
      />
      <ListSection title={s.row} note={s.note}>
        <EntryRow icon={<Bell className="vq-icon" />} label={s.row} value={s.value} onClick={nothing} />
        <EntryRow
          icon={<Moon className="vq-icon" />}
          label={s.row}
          subtitle={s.message}
          badgeCount={3}
          onClick={nothing}
        />
        <EntryRow
          icon={<UserPlus className="vq-icon" />}
          label={s.row}
          onClick={nothing}
          switchAction={{ label: s.row, value: true, onChange: nothing }}
        />
        <EntryRow icon={<Trash2 className="vq-icon" />} label={s.row} destructive chevron={false} onClick={nothing} />
      </ListSection>
      <ListSection inset="text">
        <KeyValueRow label={s.label} value={s.value} copyable />
        <KeyValueRow
          label={s.label}
          value="7Qm4xvbRt2kLp9WcYd31HnZs8uEaGf56JTiBoPM21zGo"
          overflow="middle"
          copyable
          tabular
        />
        <EntryRow label={s.button} destructive centered chevron={false} onClick={nothing} />
      </ListSection>
      <ListSection inset="avatar">
        <ListRow
          size="lg"
          leading={<Avatar id="2" name={s.name} online />}
          title={s.name}
          titleEmphasis
          titleAdornment={<VerifiedBadge />}
          meta="13:50"
          subtitle={s.message}
          trailing={<UnreadBadge count={12} />}
          onClick={nothing}
        />
        <ListRow
          size="lg"
          leading={<Avatar id="g" isGroup />}
          title={s.name}
          meta="13:50"
          subtitle={s.message}
          trailing={
            <>
              <BellOff className="vq-icon vq-icon--xs vq-icon--mute" />
              <UnreadDot muted />
            </>
          }
          onClick={nothing}
        />
        <ListRow size="lg" leading={<Avatar id="10000" name="Vrelmoot" />} title={s.name} highlight onClick={nothing} />
        <ListRow size="lg" leading={<Avatar deleted />} title={s.name} selected onClick={nothing} />
      </ListSection>
    </Boards>
  );
}

/**
 * Every gesture adds a word to the log on the page, so a test can tell from the DOM which
 * callbacks ran, how often and in which order.
 */
function Swipes() {
  // Joined by spaces: a tap on the first row followed by Pin on the second reads "tap-one
  // pin-two".
  const [log, setLog] = useState<string[]>([]);
  // Adds to the latest list and not to the one seen at render. Otherwise two notes before the next
  // render, or one from a sheet opened earlier, would drop entries.
  const note = (entry: string) => setLog((entries) => [...entries, entry]);
  // With ?open in the address the second row starts with its actions showing, so they can be
  // viewed without a swipe; the first always starts closed.
  return (
    <Boards>
      <p data-testid="log">{log.join(' ')}</p>
      <div>
        {['one', 'two'].map((key) => (
          <SwipeRow
            key={key}
            rowKey={key}
            defaultOpen={query.has('open') && key === 'two'}
            actions={[
              { key: 'pin', label: 'Pin', icon: <Pin className="vq-icon" />, onPress: () => note(`pin-${key}`) },
              {
                key: 'read',
                label: 'Mark as read',
                icon: <MailCheck className="vq-icon" />,
                tone: 'brand',
                onPress: () => note(`read-${key}`),
              },
              {
                key: 'delete',
                label: 'Delete',
                icon: <Trash2 className="vq-icon" />,
                tone: 'danger',
                // Only logged: the two rows come from a fixed list, so the row stays and can be
                // used again.
                onPress: () => note(`delete-${key}`),
              },
            ]}
          >
            <ListRow
              size="lg"
              leading={<Avatar id={key} name={s.name} />}
              title={s.name}
              meta="13:50"
              subtitle={s.message}
              testId={key}
              onClick={() => note(`tap-${key}`)}
              onLongPress={() => {
                // Noted before the sheet opens, so the log shows the press even if nothing is
                // picked. If letting go also counted as a tap, "tap-" would appear beside it.
                note(`press-${key}`);
                // Picking the item adds "unread" without a row key, as its handler does not
                // mention the row.
                feedback.showActionSheet({
                  title: s.name,
                  items: [{ label: 'Unread', icon: <Mail className="vq-icon" />, onSelect: () => note('unread') }],
                });
              }}
            />
          </SwipeRow>
        ))}
      </div>
    </Boards>
  );
}

/**
 * Steps of 7 through 26 letters meet every letter once in 26 people, so neighbours in the array
 * fall into different groups. Person 0 is "Anna 0", person 1 "Hruno 1" (code 65 + 7), person 2 "O安
 * 2" and person 3 "Vmara 3". The number at the end keeps names unique, and each letter gets about
 * 77 people.
 */
const people = Array.from({ length: 2000 }, (_, i) => ({
  id: `${i}`,
  name: `${String.fromCharCode(65 + ((i * 7) % 26))}${['nna', 'runo', '安', 'mara'][i % 4]} ${i}`,
}));

const Contacts = () => {
  // How many people are listed, counted from the start of the array, not of the alphabet: 10 keeps
  // persons 0 to 9, whose names start with ten different letters.
  const [count, setCount] = useState(people.length);
  // Grouping goes through up to 2000 names, so it is repeated only when the count changes; the
  // people themselves are constant.
  const groups = useMemo(() => groupByIndexLetter(people.slice(0, count), (person) => person.name), [count]);
  // Hands the state setter to the tests, which can then shorten the list while it is scrolled. It
  // is done in an effect, so it takes hold only once the page is mounted. StrictMode may run it
  // twice, which merely assigns the same setter again.
  useEffect(() => {
    kit.shortenList = setCount;
  }, []);
  return (
    <>
      <TopBar title={s.row} />
      <IndexedList
        groups={groups}
        itemKey={(person) => person.id}
        renderItem={(person) => (
          <ListRow
            leading={<Avatar id={person.id} name={person.name} size="sm" />}
            title={person.name}
            onClick={nothing}
          />
        )}
        onRefresh={() => {
          // Counted when a refresh starts, so a test can see it before the promise below resolves.
          kit.refreshes += 1;
          // Stays pending for 300 ms, so that the refreshing state is there long enough to be
          // seen; an immediate end would leave nothing to look at.
          return new Promise((resolve) => setTimeout(resolve, 300));
        }}
        ariaLabel="Contacts"
      />
    </>
  );
};

/**
 * Each row goes through one family of drawings in a fixed order. The `as const` on the status
 * names keeps them as literals, so a misspelt one fails the type check instead of becoming a plain
 * string.
 */
const Drawings = () => (
  <Boards>
    <Row>
      {[DiceIcon, PacketIcon, RpsIcon, TransferIcon, WaveIcon].map((Icon, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a fixed list
        <Icon key={i} className="vq-icon vq-icon--panel" />
      ))}
      {[TabChatFilledIcon, TabContactsFilledIcon, TabMeFilledIcon].map((Icon, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a fixed list
        <Icon key={i} className="vq-icon vq-icon--panel" color="var(--vrel-text-brand)" />
      ))}
    </Row>
    <Row>
      {(['work', 'study', 'meet', 'sleep', 'game', 'tv', 'sport', 'fish', 'travel', 'dnd'] as const).map((name) => (
        <StatusArt key={name} name={name} className="vq-icon vq-icon--panel" />
      ))}
    </Row>
    <Row>
      {[1, 2, 3, 4, 5, 6].map((value) => (
        <DiceArt key={value} value={value} />
      ))}
    </Row>
    <Row>
      <HandArt hand="rock" />
      <HandArt hand="paper" />
      <HandArt hand="scissors" />
    </Row>
    <Row>
      {['USDT', 'USDC', 'BTC', 'ETH', 'SOL', 'TRC20', 'XRP'].map((code) => (
        <CoinArt key={code} code={code} />
      ))}
    </Row>
  </Boards>
);

/**
 * What a view shows when it has no content: skeletons, an error with retry and three empty views.
 * Only the first empty view has an action, so the layout can be seen with and without a button.
 * Their titles are translation keys and therefore follow the i18n language, not the samples.
 */
const States = () => (
  <Boards>
    <Board title="Loading">
      <SkeletonList variant="conversation" count={3} />
      <SkeletonList variant="contactSub" count={2} />
      <SkeletonList variant="setting" count={1} />
    </Board>
    <div style={{ background: 'var(--vrel-surface-chat)' }}>
      <SkeletonBubbles />
    </div>
    <AsyncView status="error" onRetry={nothing} />
    <AsyncView
      status="empty"
      empty={{ art: 'contacts', titleKey: 'empty.noFriends', action: { labelKey: 'addFriend', onClick: nothing } }}
    />
    <AsyncView status="empty" empty={{ art: 'notification', titleKey: 'search' }} />
    <AsyncView status="empty" empty={{ art: 'saved', titleKey: 'search' }} />
  </Boards>
);

/**
 * Gives sample texts to the props that get translation keys in States, so the wording here is
 * chosen by samplesFor.
 */
const Empty = () => (
  <EmptyBlock
    above={<TopBar title={s.row} back onBack={nothing} />}
    art="conversation"
    titleKey={s.question}
    descriptionKey={s.explanation}
    action={{ labelKey: s.button, onClick: nothing, icon: <UserPlus className="vq-icon" /> }}
  />
);

/**
 * Shows two sets of buttons at once: the pair that ResultPage draws from its props, and a
 * BottomBar placed after it as a sibling.
 */
const Result = () => (
  <>
    <ResultPage
      above={<TopBar title={s.row} back onBack={nothing} />}
      tone="pending"
      title={s.question}
      notice={s.explanation}
      primary={{ label: s.button, onClick: nothing }}
      secondary={{ label: s.row, onClick: nothing }}
    >
      <KeyValueRow label={s.label} value="$50.00" tabular />
      <KeyValueRow label={s.label} value={s.value} />
    </ResultPage>
    <BottomBar variant="actions">
      <Button size="lg" variant="secondary" onClick={nothing}>
        {s.button}
      </Button>
      <Button size="lg" onClick={nothing}>
        {s.button}
      </Button>
    </BottomBar>
  </>
);

/** What the tests open layers from; `taps` counts those that reach the page. */
function Layers() {
  // Shown as the text of the ground button, so a test reads it from the DOM: if a layer took the
  // tap, the number is the same as before.
  const [taps, setTaps] = useState(0);
  // The ground is at least as high as the window, which gives a tap outside a layer something to
  // hit. The opener is a button of its own, so opening a layer does not raise the count.
  return (
    <PullToRefresh onRefresh={nothing}>
      <button
        type="button"
        data-testid="ground"
        style={{ flex: 1, minHeight: '100vh', textAlign: 'center' }}
        onClick={() => setTaps(taps + 1)}
      >
        {taps}
      </button>
      <button type="button" data-testid="opener" onClick={() => feedback.showConfirm({ title: s.question })}>
        open
      </button>
    </PullToRefresh>
  );
}

/**
 * The keys are the values of ?page. The components are only referenced here; the one chosen below
 * is the only one rendered, so the others run no hooks or effects.
 */
const PAGES: Record<string, () => ReactNode> = {
  controls: Controls,
  fields: Fields,
  rows: Rows,
  swipes: Swipes,
  contacts: Contacts,
  drawings: Drawings,
  states: States,
  empty: Empty,
  result: Result,
  layers: Layers,
};

/**
 * Shared and changed in place: handlers push into `queries` and raise `refreshes`, and tests read
 * the same object through window. The exports of feedback are spread first, so a later property of
 * the same name would replace one of them. A page load resets it all.
 */
const kit = {
  ...feedback,
  handleBack,
  queries: [] as string[],
  refreshes: 0,
  samples: s,
  // Does nothing until Contacts has mounted and put its setter here; on other pages calling it has
  // no effect. It also fixes the type that the setter must fit.
  shortenList: (_length: number) => {},
};
/**
 * Derived from the object, so a test typed with it notices when a property is renamed or removed.
 */
export type Kit = typeof kit;
// Runs before the awaits below, so `kit` appears on window before anything is drawn. Its presence
// alone does not mean that the page is ready.
Object.assign(window, { kit });

/** As a phone whose owner reads everything at twice the size. */
function enlargeText(factor: number) {
  // The new values are written inline on the root element, where they win over ordinary stylesheet
  // rules. Calling it twice multiplies twice, because the second call reads what the first one
  // wrote.
  const root = document.documentElement;
  // Each name must match a --vrel-type- variable; a text style missing from this list keeps its
  // size.
  for (const name of [
    'caption',
    'caption-strong',
    'small',
    'small-strong',
    'message',
    'body',
    'body-strong',
    'title',
  ]) {
    const token = `--vrel-type-${name}`;
    // The computed value is read, so the stylesheets have to be in place and the classes on the
    // root element already set.
    const font = getComputedStyle(root).getPropertyValue(token);
    // Scales each whole number followed by px and leaves the rest alone: with factor 2, "500
    // 16px/24px" becomes "500 32px/48px", so line height grows with the font while the weight
    // stays.
    root.style.setProperty(
      token,
      font.replace(/(\d+)px/g, (_, px) => `${Number(px) * factor}px`),
    );
  }
}

// Set before enlargeText runs, so that variables depending on these classes are read in their
// final form.
document.documentElement.classList.add('vq-font-on');
// The second argument makes this a plain setting: ?dark adds the class, its absence removes it.
document.documentElement.classList.toggle('dark', query.has('dark'));
// A percentage: 200 gives factor 2 and 100 leaves the sizes as they are. Without the parameter
// nothing is written.
if (query.has('text')) enlargeText(Number(query.get('text')) / 100);
// Rendering waits for this, so no page is drawn before its translations are there.
await getI18n();
// Skipped if the language is already right; otherwise awaited, so the first render does not show
// another language for a moment.
if (i18n.language !== language) await i18n.changeLanguage(language);

/**
 * Two fallbacks: no ?page means 'controls', and a name that is not in PAGES also ends at Controls
 * instead of failing.
 */
const Page = PAGES[query.get('page') ?? 'controls'] ?? Controls;
const root = document.getElementById('root');
if (root) {
  // The overlay host is a sibling of the page inside the shell, so layers are not part of the
  // page's scroll area and outlast renders within it. In development StrictMode runs renders and
  // effects an extra time, so pages must not count anything while rendering.
  createRoot(root).render(
    <StrictMode>
      <div className="vq-shell" id="vq-shell">
        <div className="vq-page" data-vq-role="page">
          <Page />
        </div>
        <div id="vq-overlay-root">
          <OverlayHost />
        </div>
      </div>
    </StrictMode>,
  );
}
