-- The platform's own tables. Business records have tables made from their data models (server/demo/models).

create table companies (code text primary key, name text not null);

create table departments (
  code text primary key,
  name text not null,
  parent text not null default '',
  company text not null references companies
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
  kind text not null default 'inner', -- "outer": works for a partner of the company
  sms_check integer not null default 0, -- 1: signs in with a code sent to the mobile number
  password text not null, -- hashed
  must_change integer not null default 0, -- 1: chooses a new password before the next session
  demo_password integer not null default 1 -- 1 until its owner changes it
);

-- Where people may work beside the company of their department.
create table other_companies (
  person text not null references people,
  company text not null references companies,
  primary key (person, company)
);

create table failed_sign_ins (
  person text primary key, -- as typed: unknown names count like known ones
  failures integer not null,
  last text not null
);

-- People whose password was right, but who still have to confirm a code or to choose a new password.
create table pending_sign_ins (
  flag text primary key, -- kept by the browser in which they sign in
  person text not null references people,
  business_date text not null,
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
  business_date text not null default '', -- empty: today
  started text not null,
  last_active text not null,
  ended integer not null default 0 -- 1: signed out, never to be revived
);

create table wechat_users (identity text primary key, person text not null references people);

-- What stands for a WeChat user in an address: random, short-lived, used once.
create table wechat_tickets (
  ticket text primary key,
  kind text not null, -- "code": from the authorisation page; "openid": for signing in with a password
  identity text not null,
  expires text not null
);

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
  created text not null, -- empty: arrives when its person has been signed in for a minute
  shown integer not null default 0, -- as a notification
  read integer not null default 0
);

create table main_frames (
  key text primary key,
  config text not null -- a JSON record
);

create table translations (
  source text not null,
  lang text not null, -- "clang1", "clang2", …
  translation text not null,
  primary key (source, lang)
);

create table languages (lang text primary key, name text not null, version text not null);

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
  created text not null
);

create index files_of_record on files (model, record_key);
