-- The platform's own tables. Business records have tables made from their data models (models/ of its folder).

create table companies (
  code text primary key,
  name text not null,
  head text not null default '', -- the person to whom the heads of its departments answer
  closed integer not null default 0
);

create table departments (
  code text primary key,
  name text not null,
  parent text not null default '',
  company text not null references companies,
  head text not null default '',
  leader text not null default '', -- the leader in charge of it, who need not belong to it
  closed integer not null default 0, -- 1: only those belong to it who have left
  successor text not null default '' -- where its last people went: what was entered there goes there when it closes
);

create table people (
  code text primary key,
  name text not null,
  department text not null references departments,
  position text not null default '',
  position_name text not null default '',
  mobile text not null default '',
  email text not null default '',
  rights text not null default 'user', -- joined by ","
  lang text not null default '',
  kind text not null default 'inner', -- "outer": works for a partner of the company; "gone": no more there
  sms_check integer not null default 0, -- 1: signs in with a code sent to the mobile number
  password text not null, -- hashed; empty: gets the first one at the next start
  must_change integer not null default 0, -- 1: chooses a new password before the next session
  demo_password integer not null default 1 -- until its owner has chosen another: 1 for one that all share, 2 for a first one of their own
);

-- How people and departments were called that have another name now: pages that were open then still send it.
create table former_names (
  former text not null,
  name text not null,
  primary key (former, name)
) without rowid;

-- Where people may work beside the company of their department.
create table other_companies (
  person text not null references people,
  company text not null references companies,
  primary key (person, company)
);

create table failed_sign_ins (
  person text, -- as typed: unknown names count like known ones
  failures integer not null,
  last text not null,
  address text not null default '', -- from which somebody tried, or the name of their browser
  primary key (person, address)
);

-- From where people have signed in: strangers elsewhere don't lock them out there.
create table sign_in_places (
  person text not null,
  address text not null, -- or the name of their browser
  last text not null,
  primary key (person, address)
);
create index sign_in_places_by_address on sign_in_places (address);

-- People whose password was right, but who still have to confirm a code or to choose a new password.
create table pending_sign_ins (
  flag text primary key, -- kept by the browser in which they sign in
  person text not null references people,
  business_date text not null, -- chosen by that person; empty: today
  date_chosen_on text not null default '', -- the day for which the choice holds
  openid text not null, -- the ticket of the WeChat user to be bound, if any
  confirmed integer not null, -- 1: only the new password is missing
  code text not null default '',
  code_sent text not null default '',
  code_tries integer not null default 0,
  expires text not null
);

create table sessions (
  info text primary key, -- the session flag that the client sends back in its token
  person text not null references people,
  company text not null references companies,
  company_chosen integer not null default 1, -- 0: their person works in that of their department
  business_date text not null default '', -- chosen by that person; empty: today
  date_chosen_on text not null default '', -- the day for which the choice holds
  started text not null,
  last_active text not null,
  ended integer not null default 0, -- 1: signed out, never to be revived
  push_id text not null default '' -- under which a push service knows the phone that signed in
);

create index sessions_of_person on sessions (person, started);
create index sessions_by_activity on sessions (last_active);
create index sessions_by_push_id on sessions (push_id);

create table wechat_users (identity text primary key, person text not null references people);

-- What stands for a WeChat user in an address: random, short-lived, used once.
create table wechat_tickets (
  ticket text primary key,
  kind text not null, -- "code": from the authorisation page; "openid": for signing in with a password
  identity text not null,
  expires text not null
);

create index wechat_tickets_by_expiry on wechat_tickets (expires);

create table menu (
  code text primary key,
  name text not null,
  page text not null default '',
  open_type text not null default 'inner',
  parent text not null default '',
  rights text not null default 'user', -- who may open it, joined by ","
  sort integer not null default 0,
  icon text not null default '',
  work_item integer not null default 0 -- left out where a main frame hides work items
);

create table menu_use (
  person text not null references people,
  menu text not null references menu,
  uses integer not null default 0,
  favourite integer not null default 0,
  start_place integer not null default 0, -- 1, 2, …: opens at the start, in this order
  primary key (person, menu)
);

create table web_messages (
  id integer primary key,
  person text not null references people,
  title text not null,
  body text not null,
  said text not null default '', -- title and body in pieces: see core/said.ts
  address text not null default '', -- what the message is about, as a page of the client
  created text not null, -- empty: arrives when its person has been signed in for a minute
  shown integer not null default 0, -- as a notification
  read integer not null default 0
);

create index messages_of_person on web_messages (person, created, id);
create index unread_messages on web_messages (person, created) where read = 0;
create index new_messages on web_messages (person, created, id) where read = 0 and shown = 0;
-- By what stands in the address from the key of the record on.
create index unread_messages_of_record
  on web_messages (person, substr(address || '&', instr(address, '&key='))) where read = 0;

create table main_frames (
  key text primary key,
  config text not null, -- a JSON record
  stamp integer not null default 0,
  saved text not null default '',
  saver text not null default ''
);

create table translations (
  source text not null,
  lang text not null, -- "clang1", "clang2", …
  translation text not null,
  given text, -- the program's own translation as a start last wrote it: where another one stands, it is the company's
  primary key (source, lang)
);

create table languages (lang text primary key, name text not null, version text not null); -- "version" is not used

create table files (
  id text primary key, -- random, since addresses carry it
  stored_name text not null unique,
  name text not null, -- as its owner calls it, with any characters
  size integer not null,
  model text not null default '',
  record_key text not null default '',
  field text not null default '',
  class text not null default '',
  kind text not null default '',
  maker text not null references people,
  created text not null,
  upload text not null default '', -- what its sender calls the file, in case an answer is lost and it comes again
  unnamed text not null default '' -- since when nothing names it
);

create index files_of_record on files (model, record_key);
create index files_of_field on files (model, field);
create index files_by_key on files (record_key);
create index files_of_upload on files (maker, upload) where upload <> '';

-- Keys that forms made up for the files of new records, and the records that these became.
create table file_keys (
  model text not null,
  file_key text not null,
  person text not null references people,
  record_key text not null,
  primary key (model, file_key, person)
);

create index file_keys_of_record on file_keys (record_key);

-- What records name, or have named, that is or may become the key or id of a file, and in which field. Who may read such a
-- record may read the file.
create table record_files (
  name text not null,
  model text not null,
  record_key text not null,
  field text not null default '',
  primary key (name, model, record_key, field)
) without rowid;

-- What a start has made of the data of earlier versions, once for all.
create table upgrades (name text primary key);

-- Who first saved a document in a folder.
create table document_makers (
  path text primary key, -- in lower case
  maker text not null references people
);

-- Which version of a document an editor holds: it replaces no other one.
create table seen_documents (
  person text not null references people,
  editor text not null, -- as its page calls it; empty for callers that name none
  name text not null,
  version text not null, -- empty when there was no document
  seen text not null,
  primary key (person, editor, name)
);

create index seen_documents_by_time on seen_documents (seen);

-- What the last save of an editing has stored, in case its answer was lost and it comes again.
create table saves (
  editkey text not null,
  person text not null references people,
  model text not null,
  asked_key text not null, -- empty for a new record
  attempt integer not null,
  record_key text not null,
  stamp text not null,
  added text not null, -- a JSON record: by body, the keys of the rows that the save made
  saved text not null,
  content text not null default '', -- a hash of what was sent
  primary key (editkey, person, model, asked_key)
);

create index saves_by_time on saves (saved);

-- What was answered to those who changed something, for a day: whoever did not hear it asks again.
create table answers (
  person text not null references people,
  request text not null, -- the name that its sender gave it
  attempt integer not null,
  answer text not null, -- a JSON value; empty for what must not be done any more
  answered text not null,
  primary key (person, request)
);

create index answers_by_time on answers (answered);

-- What pages have made, by the names that they gave it: a second try is still the same thing.
create table made (
  person text not null references people,
  name text not null,
  attempt integer not null,
  key text not null,
  made text not null,
  primary key (person, name)
);

create index made_by_time on made (made);

-- The last number that records of a model were given, by what their numbers begin with.
create table number_series (
  model text not null,
  series text not null,
  last integer not null,
  primary key (model, series)
);

create index number_series_by_name on number_series (series);

-- The types that fields had at the last start, by table and column: columns of several types are alike.
create table field_types (
  field text primary key,
  type text not null
);

-- Where each letter stands when people look for a name, and which tables have their records in that order.
create table letter_places (
  letter integer primary key, -- its code
  place text not null
);
create table stored_orders (
  name text primary key,
  fingerprint text not null
);

-- Unfinished records, seen by their writers alone.
create table drafts (
  id text primary key,
  person text not null references people,
  form text not null,
  model text not null default '',
  content text not null, -- a JSON record
  changed text not null,
  unanswered text not null default '' -- a JSON record: edits whose saves got no answer, each with its last attempt
);

create index drafts_of_person on drafts (person, form);
create index drafts_of_saves on drafts (unanswered) where unanswered <> '';

-- Head fields that a person does not want to see.
create table hidden_fields (
  person text not null references people,
  form text not null,
  field text not null,
  primary key (person, form, field)
);

-- How a person arranged the columns of a grid. Grids of other forms may have the same key; no form stands where a request
-- named the grid alone.
create table grid_layouts (
  person text not null references people,
  grid text not null,
  form text not null default '',
  layout text not null, -- a JSON list
  primary key (person, grid, form)
);

-- Named sets of fields to filter a grid by.
create table filter_solutions (
  id text primary key,
  person text not null references people, -- who may change it
  grid text not null,
  form text not null default '', -- as of a layout
  shared integer not null, -- others may use it
  solution text not null -- a JSON record
);

create index filter_solutions_of_grid on filter_solutions (grid);
create index filter_solutions_of_person on filter_solutions (person);

-- Values of filter inputs that a person has named, by grid.
create table filter_sets (
  person text not null references people,
  grid text not null,
  form text not null default '', -- as of a layout
  sets text not null, -- a JSON list
  primary key (person, grid, form)
);

-- What designers share counts its saves in "stamp", and knows the last one's time and person.

-- Forms, portal pages and screens as their designers stored them.
create table forms (
  id text primary key,
  kind text not null default 'form', -- "form", "data" for a portal page, "part", or "screen"
  title text not null default '',
  rights text not null default 'user', -- who may open it and use its records, joined by ","
  button_rights text not null default '{}', -- a JSON record: buttons that only some may use, by name
  filters text not null default '[]', -- a JSON list of data sets that no designer edits
  suspended integer not null default 0,
  design text not null default '', -- both texts as they came
  button_states text not null default '',
  stamp integer not null default 0,
  saved text not null default '',
  saver text not null default '' -- empty while it follows a file: whoever changes a data set or parameter takes it over, too
);

-- What a form, page or screen loads data from; it need not have been saved itself yet.
create table form_data_sets (
  id text primary key,
  form text not null,
  definition text not null, -- a JSON record
  stamp integer not null default 0,
  saved text not null default '',
  saver text not null default ''
);

create index data_sets_of_form on form_data_sets (form);

create table form_parameters (
  id text primary key,
  form text not null,
  name text not null,
  definition text not null, -- a JSON record
  stamp integer not null default 0,
  saved text not null default '',
  saver text not null default '',
  unique (form, name)
);

-- Components that designers wrote, for all forms.
create table user_components (
  id text primary key,
  title text not null default '',
  content text not null, -- a JSON record
  stamp integer not null default 0,
  saved text not null default '',
  saver text not null default ''
);

-- Parts that portal pages are made from. Their designs stand among the forms, by the same ids.
create table portal_parts (
  id text primary key,
  code text not null,
  title text not null,
  place integer not null default 0
);

-- Texts of which there is one for all: "css" for the global style sheet, "snippets" for the designers' library.
create table platform_texts (
  name text primary key,
  content text not null,
  stamp integer not null default 0,
  saved text not null default '',
  saver text not null default ''
);

-- The demo's files that have been taken over: what people have deleted since does not come back.
create table taken_files (
  path text primary key,
  content text not null default '' -- of a design that follows its file: a fingerprint, and the rights that it gave; of fields: their titles and choices
);

-- Form designs at which somebody is working: nobody else changes them meanwhile.
create table design_edits (
  form text primary key,
  person text not null references people
);

-- Goods that came and went: long enough to try lists with.
create table stock_moves (
  keyid integer primary key,
  ccode text not null,
  ddate text not null, -- yyyy-mm-dd
  ctype text not null, -- "in", "out" or "count"
  cproduct text not null,
  cproductname text not null,
  cspec text not null,
  cunit text not null,
  cwarehouse text not null,
  iquantity integer not null, -- below 0 where goods went out or were missing
  iprice real not null,
  iamount real not null,
  cperson text not null
);

-- Published approval flows; the newest of a model counts, records on their way keep theirs.
create table flows (
  id integer primary key,
  model text not null,
  graph text not null, -- a JSON record
  published text not null,
  publisher text not null default '' -- empty for one that came with the company
);

-- Flows that designers are still drawing. Records never take them.
create table flow_drafts (
  model text primary key,
  graph text not null, -- empty as soon as it is published
  stamp integer not null default 0,
  saved text not null,
  saver text not null references people
);

-- A record's way through a flow, from a submission to its end. Records know it as their `cversion`.
create table flow_runs (
  id integer primary key autoincrement,
  flow integer not null references flows,
  model text not null,
  record_key text not null,
  title text not null, -- names the record to people
  said text not null default '', -- the same in pieces
  form text not null, -- in which the record was submitted
  submitter text not null references people,
  submitted text not null,
  urgent integer not null default 0,
  running integer not null default 1,
  changes integer not null default 0 -- what approvers have saved in the record since
);

create index flow_runs_of_record on flow_runs (model, record_key);
create index flow_runs_of_submitter on flow_runs (submitter, submitted);

-- What people have to decide or are told on a record's way. Steps count from 0.
create table flow_tasks (
  id integer primary key autoincrement,
  run integer not null references flow_runs,
  grade integer not null,
  node text not null,
  kind text not null, -- "approval", "work", "notice", or "auto" for what the server did
  person text not null references people,
  panel integer not null,
  need integer not null,
  in_turn integer not null,
  origin text not null,
  note text not null,
  instead text not null default '', -- whom the node has asked, where this person took over
  asker text not null default '', -- who has asked this person to sign, too
  ready integer not null,
  held integer not null,
  passed integer not null,
  state text not null,
  memo text not null,
  signature text not null,
  content text not null default '', -- a digest of the record that this person agreed to
  arrived text not null,
  done text not null,
  urged text not null default '', -- how urgently: "l", "m" or "h"
  urge_memo text not null default '',
  post text -- what this person was when they decided; null: what they are today
);

create index flow_tasks_of_run on flow_tasks (run);
create index flow_tasks_of_person on flow_tasks (person, ready);
create index flow_tasks_by_day on flow_tasks (person, done, kind, state); -- empty while they wait
create index flow_notices on flow_tasks (person, arrived, id) where kind = 'notice';
create index unread_notices on flow_tasks (person) where state = '未读';

-- What automatic nodes have told other servers, so that none is told twice: also where the decision behind it was undone.
create table flow_actions (
  record_key text not null,
  node text not null,
  run integer not null, -- its number, even if there is no such run yet
  told text not null, -- the address, and a digest of the record; empty until the other server has agreed
  primary key (record_key, node)
) without rowid;

create index flow_actions_of_run on flow_actions (run);

-- Where tasks have ever reached a person: that opens these forms to them.
create table task_forms (
  person text not null references people,
  form text not null,
  model text not null,
  primary key (person, form, model)
) without rowid;

create table flow_log (
  id integer primary key,
  run integer not null references flow_runs,
  time text not null,
  text text not null,
  said text not null default '' -- the same in pieces
);

create index flow_log_of_run on flow_log (run);

-- Maps of how records belong together, and rules that records are checked for, as their designers draw them.
create table flow_maps (
  code text primary key,
  kind text not null, -- "map" or "rules"
  title text not null,
  model text not null default '', -- whose records the rules are for
  graph text not null default '', -- a JSON record; empty until it is drawn
  stamp integer not null default 0,
  saved text not null default '',
  saver text not null default ''
);

-- Data-processing processes, and the task flows that run them: what designers saved last, and what they published.
-- Graphs and parameters are JSON texts, kept letter for letter.
create table processing_flows (
  kind text not null, -- "process" or "task"
  code text not null,
  name text not null,
  memo text not null default '',
  graph text not null default '', -- empty until it is drawn
  parameters text not null default '',
  published_graph text not null default '',
  published_parameters text not null default '',
  stamp integer not null default 0, -- of graph and parameters
  saved text not null default '',
  saver text not null default '',
  header_stamp integer not null default 0, -- of name and memo
  header_saved text not null default '',
  header_saver text not null default '',
  primary key (kind, code)
);

-- Which field a person means by a column of their import files.
create table import_columns (
  id integer primary key autoincrement,
  person text not null references people,
  model text not null,
  class text not null, -- of the import, as its form says
  title text not null,
  field text not null,
  unique (person, model, class, title)
);

-- How far an import has come, in case it breaks off or its answer is lost and its save comes again.
create table imports (
  folder text primary key, -- of its rows, among the files of the server
  sent text not null, -- a digest of what the save brought
  defaults text not null, -- a JSON record: what its records begin with; empty when all of them are stored
  records integer not null, -- without those whose rows have faults
  tried integer not null default 0,
  saved integer not null default 0,
  failed_size integer not null, -- how much of the file with the failed rows counts
  begun text not null,
  name text not null default '', -- by which its save is asked for again
  file text not null default '' -- whose file it came from, for which model: a digest
);

create index imports_by_time on imports (begun);

-- What people did with a record.
create table record_log (
  id integer primary key,
  model text not null,
  record_key text not null,
  time text not null,
  kind text not null, -- "add", "edit", "view" or "flow"
  text text not null,
  said text not null default '', -- the same in pieces
  person text not null references people,
  source text not null default '' -- what the file said that the record was imported from: a digest
);

create index log_of_record on record_log (record_key);
create index log_of_imports on record_log (source) where source <> '';

-- Pages of which people want to be reminded.
create table reminders (
  id integer primary key autoincrement,
  person text not null references people,
  address text not null, -- a path of the client
  kind text not null, -- "d", "w" or "m"
  repeats integer not null,
  time text, -- "yyyy-mm-dd hh:mm:ss", of which the time of day counts; null: as the day begins
  title text not null,
  weekdays text not null, -- a JSON list, 1 is Monday
  monthdays text not null, -- a JSON list
  last_day text not null default '', -- up to which the person has been reminded
  unique (person, address)
);

-- What people say about records and whatever else has a key: `target` tells the kinds apart.
create table comments (
  id integer primary key autoincrement,
  target text not null,
  record_key text not null,
  parent integer references comments,
  writer text not null references people,
  content text not null,
  created text not null
);

create index comments_of_record on comments (record_key, target);
create index comments_below on comments (parent);

create table comment_likes (
  comment integer not null references comments,
  person text not null references people,
  primary key (comment, person)
);

create table record_marks (
  target text not null,
  record_key text not null,
  kind text not null, -- "favourite" or "like"
  person text not null references people,
  primary key (target, record_key, kind, person)
);

create index marks_of_record on record_marks (record_key);

create table record_views (
  id integer primary key,
  target text not null,
  record_key text not null,
  person text references people, -- nobody where visits are only counted
  time text not null
);

create index views_of_record on record_views (record_key, target);

create table record_tags (
  target text not null,
  record_key text not null,
  code text not null,
  name text not null,
  style text not null,
  primary key (target, record_key, code)
);

create index tags_of_record on record_tags (record_key);

-- Mails. Each is one person's own, and so is its key, under which its attachments are filed.
create table mails (
  id text primary key,
  owner text not null references people,
  folder text not null default '', -- "draft", "sent", "inbox" or "trash"; empty while there are attachments alone
  internal integer not null default 0, -- 1: among the platform's users
  sender text not null default '',
  sender_name text not null default '',
  recipients text not null default '', -- joined by ",", as the copies
  copies text not null default '',
  title text not null default '',
  account text not null default '', -- the address that it is sent from or was received at
  time text not null,
  read integer not null default 0,
  sending text not null default '', -- since when. Still there after a restart: nobody knows whether it went out
  delivered text not null default '[]', -- a JSON list: who has it, of a mail that did not reach everybody
  fingerprint text not null default '', -- of what they have got
  editkey text not null default '', -- of the page that wrote it last
  reply_to text not null default '', -- where it asks answers to go, joined by ","; empty: to the sender
  message_id text not null default '', -- how mails outside name it
  thread text not null default '', -- the ids of the mails before it, joined by " ": it answers the last one
  text text not null default '', -- of the texts below
  size integer not null default 0 -- of that text, in bytes
);

create index mails_of_person on mails (owner, folder, time);
create index mails_of_text on mails (text);

-- What mails say, in HTML. All copies of a mail share one, which goes with the last of them.
create table mail_texts (
  text text not null,
  place integer not null, -- of this piece
  content text not null,
  primary key (text, place)
);

create trigger mail_deleted after delete on mails begin
  delete from mail_texts where text = old.text and not exists (select 1 from mails where text = old.text);
end;

create trigger mail_rewritten after update of text on mails when old.text <> new.text begin
  delete from mail_texts where text = old.text and not exists (select 1 from mails where text = old.text);
end;

-- Addresses outside the platform that people send from and receive at.
create table mail_accounts (
  id text primary key,
  owner text not null references people,
  email text not null collate nocase,
  is_default integer not null default 0,
  password text not null default '', -- encrypted
  fetch_host text not null,
  fetch_ssl integer not null,
  fetch_port integer not null,
  send_host text not null,
  send_ssl integer not null,
  send_port integer not null,
  autodel text not null default 'false',
  unique (owner, email)
);

create table mail_signatures (
  person text primary key references people,
  active text not null default '1',
  content text not null -- HTML
);

-- What has been fetched from a mailbox or left there, as its server numbers it. Stays when the mail is deleted, and moves
-- with its account to another address.
create table fetched_mails (
  owner text not null references people,
  email text not null collate nocase,
  host text not null,
  validity text not null,
  uid integer not null,
  identity text not null default '', -- the same wherever the mail lies
  size integer not null default 0,
  mail text not null default '', -- what it has become here
  primary key (owner, email, host, validity, uid)
) without rowid;

-- Mailboxes that have been gone through once. What stayed behind then stays there; whatever comes later is new.
create table opened_mailboxes (
  owner text not null references people,
  email text not null collate nocase,
  primary key (owner, email)
) without rowid;

-- Where and when people check in for work by phone.
create table attendance_groups (
  code text primary key,
  name text not null,
  kind text not null, -- "01": at a place and by shifts; "02": anywhere, at any time
  latitude real not null, -- as Chinese maps count them (GCJ-02)
  longitude real not null,
  distance integer not null, -- in metres, within which people count as being there
  photo integer not null default 0 -- 1: nobody checks in without one
);

create table attendance_members (
  grp text not null references attendance_groups,
  person text not null references people,
  primary key (grp, person)
);

create table attendance_shifts (
  id integer primary key,
  grp text not null references attendance_groups,
  begins text not null, -- "hh:mm"
  ends text not null,
  closed integer not null default 0 -- 1: a former one, which check-ins still name
);

create table check_ins (
  id integer primary key,
  file_key text not null unique, -- made up by the phone: its photos are filed under it
  person text not null references people,
  grp text not null references attendance_groups,
  shift integer references attendance_shifts,
  clock_type text not null, -- "on" or "off" a shift
  created text not null, -- when the person checked in
  received text not null default '', -- when it came here: a phone without a connection sends it later
  latitude real not null,
  longitude real not null,
  distance real not null,
  address text not null,
  city text not null,
  province text not null,
  remark text not null,
  result text not null -- what the phone found wrong, joined by ","
);

create index check_ins_of_person on check_ins (person, created);

-- Push notices that phones have reported, as JSON.
create table phone_notices (
  id integer primary key autoincrement,
  person text not null references people,
  notice text not null,
  received text not null
);

create index phone_notices_of_person on phone_notices (person);
