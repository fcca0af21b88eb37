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
  password text not null, -- hashed
  demo_password integer not null default 1 -- 1 until its owner changes it
);

create table failed_sign_ins (
  person text primary key, -- as typed: unknown names count like known ones
  failures integer not null,
  last text not null
);

create table sessions (
  info text primary key, -- the session flag that the client sends back in its token
  person text not null references people,
  business_date text not null default '', -- empty: today
  started text not null,
  last_active text not null
);

create table menu (
  code text primary key,
  name text not null,
  page text not null default '',
  open_type text not null default 'inner',
  parent text not null default '',
  rights text not null default 'user', -- who may open it, joined by ","
  sort integer not null default 0,
  icon text not null default ''
);

create table menu_use (
  person text not null references people,
  menu text not null references menu,
  uses integer not null default 0,
  favourite integer not null default 0,
  primary key (person, menu)
);

create table web_messages (
  id integer primary key,
  person text not null references people,
  title text not null,
  body text not null,
  created text not null,
  shown integer not null default 0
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
